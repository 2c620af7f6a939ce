#include "ai_coach/questions/topics.h"

#include <gtest/gtest.h>

using namespace ai_coach;

namespace {

TEST(Topics, are_found_by_the_stems_of_the_drivers_language) {
    const std::tuple<const char*, const char*, std::optional<Topic>> cases[] = {
        {"en-us", "how much gas have i got left?", Topic::fuel},
        {"en-us", "What pressure do the rears have?", Topic::pressures},
        {"en-us", "what brake pressure should i use?", {}},
        {"en-us", "is the guy ahead low on gas?", {}},
        {"en-us", "does it smell of gasket?", {}},
        {"en-us", "am i losing time to the car ahead?", Topic::place},
        {"de", "Wie weit ist der Vordermann weg?", Topic::place},
        {"de", "Soll ich mehr Gas geben?", {}},
        {"fr", "Celui de derrière revient sur moi ?", Topic::place},
        {"it", "Chi ho dietro?", Topic::place},
        {"it", "Quanto tempo manca alla fine?", Topic::to_go},
        {"it", "Sono cotte le anteriori?", Topic::tires},
        {"es", "¿Cuánto tiempo queda de carrera?", Topic::to_go},
        {"pt", "Quanto tempo falta pra acabar?", Topic::to_go},
        {"pt", "Meu ritmo tá bom?", Topic::pace},
        {"pt", "Onde estou a perder?", Topic::lost_time},
        {"pt", "Estou a perder a posição?", Topic::place},
        {"pt", "Quanto tempo é que falta?", Topic::to_go},
        {"pt", "Quanto é que tenho no depósito?", Topic::fuel},
        {"it", "Com'è andato questo giro?", Topic::pace},
        {"it", "Rientro questo giro?", {}},
        {"hi", "मेरी रफ़्तार ठीक है?", Topic::pace},
        {"nl", "How much gas?", {}},
        {"it", "Tolgo un decimo di bar davanti?", Topic::pressures},
        {"en-us", "How do I warm the rears up faster?", {}},
        {"pt", "Como eu economizo gasolina?", {}},
        {"en-us", "When do I get back on the gas?", {}},
        {"en-us", "Where'd I come out?", Topic::place},
        {"en-us", "What's the one thing I should fix?", Topic::focus},
        {"de", "Schaff ichs bis ins Ziel?", Topic::fuel},
        {"fr", "J'suis où, là ?", Topic::place},
        {"it", "Quant'è il primo?", Topic::place},
        {"es", "¿Me da pa' terminar?", Topic::fuel},
        {"pt", "Tá gastando muito?", Topic::fuel},
        {"en-us", "How long to go?", Topic::to_go},
        {"en-us", "How many laps left in these tires?", Topic::tires},
        {"en-us", "How long until I catch him?", {}},
        {"de", "Wie viele Runden noch?", Topic::to_go},
        {"fr", "Il reste combien de tours ?", Topic::to_go},
        {"en-us", "Why do the front tires push wide? Is it the setup?", Topic::understeer},
        {"de", "Warum schiebt der über die Vorderachse?", Topic::understeer},
        {"es", "¿Por qué se me va de atrás?", Topic::oversteer},
        {"it", "Perché le macchine sottosterzano?", {}},
        {"fr", "Encore combien de tours ?", Topic::to_go},
        {"fr", "Combien de tours j'ai fait ?", {}},
        {"fr", "Il reste combien de tours avant mon arrêt ?", {}},
        {"en-us", "How many laps left before the pit window closes?", {}},
        {"en-us", "How much time left in my stint?", {}},
        {"en-us", "Can I push until the end?", {}},
        {"en-us", "How much fuel for the last stint?", Topic::fuel},
        {"de", "Wie viele Runden noch bis zum Stopp?", {}},
        {"it", "Quanti giri mancano al pit stop?", {}},
        {"es", "¿Cuánto queda para la parada?", {}},
        {"pt", "Quantas voltas faltam pro box?", {}},
        {"hi", "पिट स्टॉप में कितने लैप बाकी हैं?", {}},
    };
    for (const auto& [language, question, topic] : cases)
        EXPECT_EQ(topic_of(question, language), topic) << question;
}

}
