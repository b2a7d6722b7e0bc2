// The text of an edit control: its lines as they are shown, the steps that can be undone, and where
// each character lies. It knows no window, only the widths of characters.
#pragma once

#include <functional>
#include <string>
#include <string_view>
#include <vector>

namespace platform {

class EditText {
public:
    // The width of a character of one or two bytes, in pixels. Tabulators lead to the next multiple
    // of a distance.
    using Measure = std::function<int(std::string_view character)>;

    // Breaks the lines anew; a width of 0 breaks them only where the text does.
    void SetMeasure(Measure measure, int tabDistance, int lineWidth);

    const std::string& Get() const { return fText; }
    int GetLength() const { return static_cast<int>(fText.size()); }

    // Puts a text in the place of a part of the present one.
    void Replace(int start, int end, std::string_view text);

    // The same as a step that can be undone. What is typed character by character is one step.
    void Edit(int start, int end, std::string_view text, bool isTyped = false);
    bool CanUndo() const { return fNextStep > 0; }
    bool CanRedo() const { return fNextStep < fSteps.size(); }
    // Both return the place behind what has changed.
    int Undo();
    int Redo();
    void ForgetSteps();

    // Characters and words, of which none is ever cut: a line end of two bytes is one of them.
    int GetNext(int place) const;
    int GetPrevious(int place) const;
    int GetNextWord(int place) const;
    int GetPreviousWord(int place) const;

    int GetLineCount() const { return static_cast<int>(fLines.size()); }
    int GetLineOf(int place) const;
    int GetLineStart(int line) const { return fLines[line]; }
    int GetLineEnd(int line) const;  // without the line end

    int GetX(int place) const;              // from the left edge of its line
    int GetPlaceAt(int line, int x) const;  // the nearest one
    int GetWidth(int line) const { return GetX(GetLineEnd(line)); }

private:
    struct Step {
        int start;
        std::string removed, inserted;
        bool isTyped;
    };

    std::vector<int> BreakLines(int start, int end) const;
    int WidthOf(int place, int next, int x) const;
    bool IsLineEnd(int place) const;

    std::string fText;
    std::vector<int> fLines{0};  // where each begins
    Measure fMeasure = [](std::string_view) { return 1; };
    int fTabDistance = 8;
    int fLineWidth = 0;
    std::vector<Step> fSteps;
    size_t fNextStep = 0;
};

}  // namespace platform
