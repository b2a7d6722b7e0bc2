// The text of a field with the numbers of its formats, and the steps that can be undone. It knows
// neither windows nor fonts. Places count bytes.
#pragma once

#include <deque>
#include <string>
#include <string_view>

#include "runs.h"

namespace platform {

// A text with formats. What they are is known to its field; a plain one has number 0 alone.
struct Passage {
    std::string text;
    Runs characters, paragraphs;

    int GetLength() const { return static_cast<int>(text.size()); }
    void Replace(int start, int end, const Passage& other);
};

struct TextRange {
    int start;
    int end;
};

// So many characters have come in the place of others, or only got other formats.
struct TextChange {
    int start;
    int end;
    int length;

    int GetEnd() const { return start + length; }
};

class EditText {
public:
    EditText();

    const std::string& Get() const { return fPassage.text; }
    int GetLength() const { return fPassage.GetLength(); }
    const Runs& GetCharacters() const { return fPassage.characters; }
    const Runs& GetParagraphs() const { return fPassage.paragraphs; }
    Passage Cut(int start, int end) const;

    // Puts a passage in the place of a part of the text. No step before can be undone then.
    TextChange Replace(int start, int end, const Passage& passage);

    // The same as a step that can be undone. Typed characters are one step for each word, those
    // deleted one by one are one together.
    enum class By { Program, Typing, Deleting };
    TextChange Edit(int start, int end, const Passage& passage, By by = By::Program);
    bool CanUndo() const { return fNextStep > 0; }
    bool CanRedo() const { return fNextStep < fSteps.size(); }
    TextChange Undo();
    TextChange Redo();
    void ForgetSteps();

    // Characters are never cut: a line end of two bytes is one of them.
    int GetNext(int place) const;
    int GetPrevious(int place) const;
    int GetStartOf(int place) const;  // of the character that a place may lie within

    // Where the next word begins, and this or the one before.
    int GetNextWord(int place) const;
    int GetPreviousWord(int place) const;
    // The word, or the blanks or marks, around a character.
    TextRange GetWordAt(int place) const;

    // Whether a word, or what stands between words, begins or ends here.
    bool IsWordEdge(int place) const;

    bool IsLineEnd(int place) const;
    bool IsBlank(int place) const;
    bool IsWithoutBlanks(int place) const;  // of a language that has none between words
    int GetParagraphStart(int place) const;
    int GetParagraphEnd(int place) const;  // with its line end

private:
    enum class Kind { Blank, LineEnd, Mark, Letter };

    struct Step {
        int start;
        Passage removed, inserted;
        By by;
    };

    TextChange Put(int start, int end, const Passage& passage);
    void ForgetOldSteps();
    bool Continue(int start, int end, const Passage& passage, By by);
    Kind GetKind(int place) const;

    Passage fPassage;
    std::deque<Step> fSteps;
    size_t fNextStep = 0;
    const bool fHasPairs;  // characters of two bytes or more
    const bool fIsUtf8;
};

}  // namespace platform
