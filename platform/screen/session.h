#pragma once

#include <functional>

namespace platform {

class SessionListener {
public:
    virtual ~SessionListener() = default;

    // The person wants to end it. `answer` takes whether the program agrees, at any later time and
    // on any thread. Until it is the program's turn to ask the person, any answer will do: it shows
    // that the program doesn't hang.
    virtual void SessionEnding(bool isItsTurn, std::function<void(bool)> answer) = 0;
    // It ends, and nobody can be asked any more; or it goes on, since one of the programs has
    // objected. False when the program has no windows that hear of it.
    virtual bool SessionDecided(bool ends) = 0;
};

// From now on the listener hears of the end of the person's session, whichever screen there is:
// from the desktop's session manager, which lets programs object, or by the signals that end
// programs.
void ListenToSession(SessionListener& listener);

}  // namespace platform
