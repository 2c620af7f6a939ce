/*
 * Checks, by pairs of input and expected output, how text for a voice is made speakable. Most
 * tables go through normalize_for_speech, which spells out numbers, units and signs by the rules
 * of a language. The later tests take single steps on their own: number words, cutting into
 * sentences and chunks, and the tagged text that a model is given. Each test brings its own table
 * and depends on no other, so rows can be added or moved freely.
 */
#include "voice/engine.h"
#include "voice/text/model_text.h"
#include "voice/text/number_words.h"
#include "voice/text/sentences.h"

#include <gmock/gmock.h>

namespace voice {
namespace {

using testing::ElementsAre;
using Cases = std::vector<std::pair<std::string, std::string>>;

void expect_spoken(std::string_view language, const Cases& cases) {
    // Each mismatch is reported at this same line, so the input is added to tell the rows apart.
    // EXPECT, unlike ASSERT, lets the remaining rows run.
    for (const auto& [text, spoken] : cases) EXPECT_EQ(normalize_for_speech(text, language), spoken) << text;
}

// clang-format off
TEST(English, times_and_gaps) {
    // "at" before 9:15 marks a time of day and keeps the digits, but it must be a whole word:
    // "that 9:15" is a duration. A signed zero is "even", an unsigned one "zero seconds".
    // Milliseconds are rounded to tenths, so 949 gives point nine, 960 one second and 1250 one
    // point three.
    expect_spoken("en-us", {
        {"9:30 AM", "9:30 AM."}, {"Box at 9:15", "Box at 9:15."}, {"that 9:15", "that nine minutes fifteen."},
        {"12:05", "12:05."}, {"1:05", "one minute five."}, {"2:01", "two minutes one."},
        {"1:23.4", "one minute twenty three point four."}, {"+0.000s", "even."},
        {"+1.0s", "plus one point zero second."}, {"+1.5s", "plus one point five seconds."},
        {"-0.3s", "minus zero point three seconds."}, {"0.00s", "zero seconds."}, {"2s", "two seconds."},
        {"+1s", "plus one second."}, {"50ms", "under a tenth."}, {"300ms", "point three seconds."},
        {"949ms", "point nine seconds."}, {"960ms", "one second."}, {"1250ms", "one point three seconds."},
        {"2000ms", "two seconds."}, {"Gap (+120ms)", "Gap."}, {"Gap (-12345)", "Gap."}});
}

TEST(English, numbers_labels_and_units) {
    // A bracket with -100.0% is dropped whole, and the empty result gets no full stop. 9105 is
    // read as a number, 12345 digit by digit, while eleven digits and the leading zeros of 007
    // stay as written. S2 is a sector but S4 is left alone.
    expect_spoken("en", {
        {"(-100.0%)", ""}, {"(-12.0%)", "(down twelve percent)."}, {"(-12.5%)", "(down twelve point five percent)."},
        {"+0.0%", "even."}, {"+2.5%", "plus two point five percent."}, {"12.5%", "twelve point five percent."},
        {"-3%", "minus three percent."}, {"3-5%", "3 to five percent."}, {"007", "007."},
        {"150", "one hundred fifty."}, {"9105", "nine thousand one hundred five."},
        {"12345", "one two three four five."}, {"99999999999", "99999999999."}, {"-5", "minus five."},
        {"-1234", "minus one two three four."}, {"3.05", "three point zero five."}, {"3-5 laps", "3 to 5 laps."},
        {"T3 + T4", "turns three and four."}, {"T1+T2+T3", "turns one, two and three."}, {"T12", "turn twelve."},
        {"P3", "P three."}, {"S2", "sector 2."}, {"S4", "S4."}, {"20m", "twenty meters."},
        {"250 km/h", "two hundred fifty kilometers per hour."}, {"80mph", "80 miles per hour."},
        {"650°C", "six hundred fifty degrees."}, {"85 °C, 90C", "85 degrees, 90 degrees."},
        {"27.5 PSI", "twenty seven point five P S I."}, {"TC ABS FL RR rpm", "traction control A B S front left rear right R P M."},
        {"Apexes of Eau Rouge", "aypexes of O Rouge."}});
}

TEST(English, punctuation_and_broken_bytes) {
    // "ko" gets English words here, as "one second" shows. The lone byte FC is not valid UTF-8; it
    // becomes U+FFFD and the letters after it survive.
    expect_spoken("ko", {
        {"Brake later -- turn 3", "Brake later, turn 3."}, {"Note: go", "Note, go."}, {"Wait...", "Wait."},
        {"Box, , now,  ", "Box, now."}, {"Why?", "Why?"}, {"", ""}, {"M\xfcller 1s", "M\uFFFDller one second."}});
}

TEST(OtherLanguages, numerals_agree_with_their_nouns) {
    // No full stop is added here, unlike in English. The noun after a 1 picks una, uno or un, but
    // a 1 that follows its noun is a label and stays uno, as in "settore 1".
    expect_spoken("it", {
        {"1:23.4", "un minuto ventitré virgola quattro"}, {"1:01.0", "un minuto uno virgola zero"},
        {"alle 9:30", "alle 9:30"}, {"12:30", "12:30"}, {"1 curva", "una curva"}, {"1 sforzo", "uno sforzo"},
        {"1 giro", "un giro"}, {"1 a 3 giri", "uno a tre giri"}, {"T1", "T uno"}, {"-3", "meno tre"},
        {"2,5", "due virgola cinque"}, {"GT-3", "GT-tre"},
        {"Il settore 1 ti costa 1 decimo.", "Il settore uno ti costa un decimo."}, {"Giro 1 di 20", "Giro uno di venti"},
        {"Curva 1 va bene", "Curva uno va bene"}, {"1%", "uno per cento"}});
    // Gender reaches into the hundreds: 1500 vueltas needs quinientas. In a range the first number
    // agrees with the noun after the second, hence "una a dos vueltas".
    expect_spoken("es", {
        {"1 vuelta", "una vuelta"}, {"21 vueltas", "veintiuna vueltas"}, {"31 vueltas", "treinta y una vueltas"},
        {"1500 vueltas", "mil quinientas vueltas"}, {"21 metros", "veintiún metros"}, {"21 horas", "veintiuna horas"},
        {"21 minutos", "veintiún minutos"}, {"1:05", "un minuto cinco"},
        {"1-2 vueltas", "una a dos vueltas"}, {"1 a 2 metros", "uno a dos metros"},
        {"250 km/h", "doscientos cincuenta kilómetros por hora"}});
    // Two has a gender as well. A noun before the colon counts if none follows the number: "Voltas
    // restantes: 2." gives duas, but in "Curva 3: 2 graus" graus decides.
    expect_spoken("pt", {
        {"1 volta", "uma volta"}, {"222 voltas", "duzentas e vinte e duas voltas"}, {"1s", "um segundo"},
        {"16 km/h", "dezesseis quilômetros por hora"}, {"2 sessões", "duas sessões"}, {"2 horas", "duas horas"},
        {"Voltas restantes: 2.", "Voltas restantes: duas."}, {"Curva 3: 2 graus", "Curva três: dois graus"},
        {"27 PSI", "vinte e sete pê ésse í"}});
    expect_spoken("fr", {
        {"21 secondes", "vingt et une secondes"}, {"81 secondes", "quatre-vingt-une secondes"},
        {"21 heures", "vingt et une heures"}, {"1 mètre", "un mètre"}, {"1 s", "une seconde"}, {"1.0 s", "un virgule zéro secondes"}});
    // Auto leaves the counting form eins, where Runde and Grad change it. 2.57s is rounded to one
    // decimal, 2.6.
    expect_spoken("de", {
        {"1 Runde", "eine Runde"}, {"1 Grad", "ein Grad"}, {"1 Auto", "eins Auto"},
        {"1 bis 2 Runden.", "ein bis zwei Runden."}, {"5km", "fünf km"}, {"5 min", "fünf min"}, {"x5 m", "x fünf m"},
        {"2.57s", "zwei Komma sechs Sekunden"}, {"1:23.4", "eine Minute dreiundzwanzig Komma vier"},
        {"2024-01-05", "zweitausendvierundzwanzig-eins-fünf"}});
    expect_spoken("hi", {{"9:30 बजे", "9:30 बजे"}, {"45m", "पैंतालीस मीटर"}, {"४५", "चार पाँच"}});
}

TEST(SpokenText, a_car_number_is_no_place) {
    // The sign cannot simply be swapped for a word: in the Romance languages below, a preposition
    // before it merges with the article, so "à #7" becomes "au numéro sept" and "su #7" becomes
    // "sul numero sette".
    expect_spoken("en-us", {{"#37 is slower. You're ahead of #7", "number 37 is slower. You're ahead of number 7."}});
    expect_spoken("de", {{"Du nimmst #7 Zeit ab.", "Du nimmst Nummer sieben Zeit ab."}});
    expect_spoken("fr", {{"#1 est plus lent.", "le numéro un est plus lent."},
                         {"Tu reprends 0.5 à #7.", "Tu reprends zéro virgule cinq au numéro sept."}});
    expect_spoken("it", {{"#7, davanti a te, rientra.", "il numero sette, davanti a te, rientra."},
                         {"Guadagni su #7.", "Guadagni sul numero sette."}});
    expect_spoken("es", {{"Le sacas 2 segundos a #7.", "Le sacas dos segundos al número siete."}});
    expect_spoken("pt", {{"Você tira 2 segundos de #7.", "Você tira dois segundos do número sete."}});
    expect_spoken("hi", {{"पीछे #7, नंबर 4", "पीछे ड्राइवर नंबर सात, नंबर चार"}});
}

TEST(SpokenText, below_a_tenth_keeps_its_hundredths) {
    // Rounding to tenths would turn 0.07 into 0.1, so values below a tenth keep both decimals.
    // From there on they are rounded: 0.17 to 0.2, and 0.96 carries over to 1.0.
    expect_spoken("de", {{"0.07s", "null Komma null sieben Sekunden"}, {"0.01s", "null Komma null eins Sekunden"},
                         {"0.17s", "null Komma zwei Sekunden"}, {"0.96s", "eins Komma null Sekunden"}});
    expect_spoken("fr", {{"0.07s", "zéro virgule zéro sept secondes"}});
    expect_spoken("it", {{"0.07s", "zero virgola zero sette secondi"}});
    expect_spoken("es", {{"0.07s", "cero coma cero siete segundos"}});
    expect_spoken("pt", {{"0.07s", "zero vírgula zero sete segundos"}});
    expect_spoken("hi", {{"0.07s", "शून्य पॉइंट शून्य सात सेकंड"}, {"0.29s", "शून्य पॉइंट तीन सेकंड"}, {"5%", "पाँच परसेंट"}});
}

TEST(SpokenText, two_decimals_are_one_number_where_people_say_so) {
    // With the unit written out, 0.13 is not rounded as 0.17s is. Two decimals are read as one
    // number, three digit by digit.
    expect_spoken("fr", {{"Plus que 0.13 secondes", "Plus que zéro virgule treize secondes"},
                         {"0.21 secondes", "zéro virgule vingt et une secondes"}, {"0.135", "zéro virgule un trois cinq"}});
    expect_spoken("es", {{"0.21 segundos", "cero coma veintiún segundos"}, {"0.07 segundos", "cero coma cero siete segundos"}});
    expect_spoken("it", {{"0.41 sono nel settore 1.", "zero virgola quarantuno sono nel settore uno."}});
    expect_spoken("pt", {{"0.22 segundos", "zero vírgula vinte e dois segundos"}});
    // German reads the same two decimals singly.
    expect_spoken("de", {{"0.13 Sekunden", "null Komma eins drei Sekunden"}});
}

TEST(NumberWords, in_six_languages) {
    // 99,999 is the last German number said as a whole; 100,000 is read by digits. Other rows hold
    // spelling traps: quatre-vingts loses its s before more digits, ventotto drops a vowel that
    // centootto keeps, and Portuguese puts "e" after mil in 1200 but not in 1234.
    const std::tuple<const char*, std::uint64_t, const char*> cases[] = {
        {"de", 21, "einundzwanzig"}, {"de", 101, "hunderteins"}, {"de", 1100, "tausendeinhundert"},
        {"de", 99'999, "neunundneunzigtausendneunhundertneunundneunzig"}, {"de", 100'000, "eins null null null null null"},
        {"fr", 17, "dix-sept"}, {"fr", 70, "soixante-dix"}, {"fr", 71, "soixante et onze"}, {"fr", 80, "quatre-vingts"},
        {"fr", 91, "quatre-vingt-onze"}, {"fr", 200, "deux cents"}, {"fr", 201, "deux cent un"}, {"fr", 1000, "mille"},
        {"fr", 80'500, "quatre-vingt mille cinq cents"},
        {"it", 28, "ventotto"}, {"it", 108, "centootto"}, {"it", 1003, "milletré"}, {"it", 23'000, "ventitremila"},
        {"es", 100, "cien"}, {"es", 101, "ciento uno"}, {"es", 21'000, "veintiún mil"}, {"es", 31'000, "treinta y un mil"},
        {"pt", 100, "cem"}, {"pt", 1001, "mil e um"}, {"pt", 1200, "mil e duzentos"},
        {"pt", 1234, "mil duzentos e trinta e quatro"}, {"hi", 250, "दो सौ पचास"}, {"hi", 1500, "एक हज़ार पाँच सौ"}};
    for (const auto& [language, number, words] : cases) EXPECT_EQ(number_words(number, language), words);
    EXPECT_EQ(english_number_words(-21), "minus twenty one");
}
// clang-format on

TEST(Sentences, are_packed_but_never_cut) {
    // The first two sentences would need 10 + 1 + 21 = 32 characters, over the limit of 30. The
    // stop in "Dr." ends no sentence.
    EXPECT_THAT(split_into_chunks("First one. Second sentence here. Dr. Who is third.", 30),
                ElementsAre("First one.", "Second sentence here.", "Dr. Who is third."));
    // "One. Two!" is exactly 9 long, so the limit itself still fits, and the double space must
    // shrink to one first.
    EXPECT_THAT(split_into_chunks("One.  Two! Three?", 9), ElementsAre("One. Two!", "Three?"));
    // A line break separates chunks even where both would fit, and blank lines yield none.
    EXPECT_THAT(split_into_chunks("  One.\n\n  \n Two.  ", 300), ElementsAre("One.", "Two."));
    // A stop with no space after it does not split.
    EXPECT_THAT(split_into_sentences("One. Two.Three."), ElementsAre("One.", "Two.Three."));
    EXPECT_THAT(split_into_sentences("ब्रेक गरम हैं। ठंडा करो।"), ElementsAre("ब्रेक गरम हैं।", "ठंडा करो।"));
    // Blank text gives one empty sentence, not an empty list.
    EXPECT_THAT(split_into_sentences(" \n"), ElementsAre(""));
}

TEST(ModelText, is_plain_closed_and_tagged) {
    // Accented letters are decomposed, so é is expected as e plus U+0301. Emoji vanish along with
    // the space before them, and a closing quote gets no full stop. Empty text still receives its
    // tags.
    const Cases cases{{"He said “hi” — and left", "He said \"hi\" - and left."},
                      {"Gap 1/2 #3 @ T1", "Gap 1 2 3 at T1."},
                      {"\"\"\"go\"\"", "\"go\""},
                      {"now  !", "now !"},
                      {"Olé 🏁☀…", "Ole\u0301..."},
                      {"", ""}};
    for (const auto& [text, prepared] : cases)
        EXPECT_EQ(prepare_text(text, "de"), "<de>" + prepared + "</de>");
    // Language codes are case-sensitive: "EN" is refused, and the message lists the accepted ones.
    EXPECT_THAT(prepare_text("x", "EN").error().text,
                testing::StartsWith(R"(Invalid language: EN. Available: ["en", "ko", )"));
}

}
}
