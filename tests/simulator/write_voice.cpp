// write-voice FOLDER   puts the stand-in speech model there
#include "voice_model.h"

int main(int count, char** arguments) {
    if (count != 2) return 2;
    simulator::write_voice_model(arguments[1]);
}
