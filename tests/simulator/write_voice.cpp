// write-voice FOLDER                           puts the stand-in voice there
// write-voice --unhurried FOLDER               ... one that speaks as slowly as a person
// write-voice --listener[-of-80-bands] FOLDER  ... the stand-in speech model, which recognises tones
#include "speech_model.h"
#include "voice_model.h"

int main(int count, char** arguments) {
    if (count == 2)
        simulator::write_voice_model(arguments[1]);
    else if (count == 3 && arguments[1] == std::string_view("--unhurried"))
        simulator::write_voice_model(arguments[2], true);
    else if (count == 3)
        simulator::write_speech_model(arguments[2],
                                      {.has_80_bands = std::string_view(arguments[1]).ends_with("80-bands")});
    else
        return 2;
}
