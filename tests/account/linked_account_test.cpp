/*
 * Pins down how a linked account is kept in two places, an encrypted file with its key beside it
 * in the home folder and entries in a keyring, and which of them counts when they differ. The
 * tests save, damage, remove or lock one of the copies and then call start(), which builds a fresh
 * LinkedAccount on the same folder and keyring, as a restart of the program would. One test keeps
 * a single object instead, to see what it remembers by itself. After a test of the Linked fixture,
 * the teardown also checks that neither key of `ours` got into the log.
 */
#include "account/account_file.h"
#include "account/account_folder.h"
#include "base/record/json.h"
#include "platform/read_file.h"
#include "platform/seal.h"

#include <thread>

namespace account {
namespace {

namespace fs = std::filesystem;
using namespace std::chrono_literals;
using Linked = AccountFolder;

TEST(Keys, have_a_prefix_and_six_letters_that_cannot_be_mistaken) {
    // Case does not matter, and digits may stand among the six characters after the prefix.
    for (const char* key : {"CXL-ABCDEF", "cxl-z2345y"}) EXPECT_TRUE(is_valid_key_format(key, "CXL")) << key;
    for (const char* key :
         {"", " CXL-ABCDEF", "CXL-ABCDEF ", "CXL-ABCDE", "CXL-ABCDEFG", "VAL-ABCDEF", "CXL_ABCDEF",
          "CXL-ABCDEI", "CXL-ABCDEl", "CXL-ABCDEO", "CXL-ABCDE0", "CXL-ABCDE1", "CXL-ABCDÄ"})
        EXPECT_FALSE(is_valid_key_format(key, "CXL")) << key;
}

TEST(Keys, are_blotted_out_before_a_text_is_cut) {
    // Matching ignores case, and a secret becomes one star per character: ten for a key, six for
    // the address. The empty secret in the list must match nothing, and the line break comes out
    // as a space.
    EXPECT_EQ(excerpt_for_log("cxl-abcdef\nVAL-234567 A@b.de", {"a@b.de", ""}),
              "********** ********** ******");
    // 496 umlauts and four stars make 500 characters, though the umlauts alone take 992 bytes, so
    // the limit counts characters. Were the text cut first, "a@b." would remain, which no longer
    // matches the address and would be logged.
    std::string umlauts;
    for (int i = 0; i < 496; ++i) umlauts += "ä";
    EXPECT_EQ(excerpt_for_log(umlauts + "a@b.de", {"a@b.de"}), umlauts + "****");
}

TEST_F(Linked, either_copy_is_enough_and_the_file_wins) {
    ASSERT_TRUE(start().save(ours));
    EXPECT_EQ(keyring->entries["cxm_linked_at"], "1773480605");
    for (const char* file : {"cxm_account.enc", "cxm_account.key"})
        EXPECT_EQ(fs::status(home / file).permissions(), fs::perms(0600));
    // The whole map is replaced, so the time of linking goes too. That is why the account read
    // from the keyring below has 0 as its time.
    keyring->entries = {{"cxm_key_1", other.key_1}, {"cxm_key_2", other.key_2}};
    EXPECT_EQ(start().current_account(), ours);

    // With the file gone the keyring's pair is used, and the start also writes it back to a new
    // file.
    fs::remove(home / "cxm_account.enc");
    const CxmAccountData without_time{other.key_1, other.key_2, 0};
    EXPECT_EQ(start().current_account(), without_time);
    EXPECT_EQ(load_from_encrypted_file(home).value(), without_time);

    fs::remove(home / "cxm_account.enc");
    // Half a pair in the keyring is no link.
    keyring->entries.erase("cxm_key_2");
    EXPECT_FALSE(start().is_linked());
}

TEST_F(Linked, a_damaged_file_stays_unless_it_is_too_small_to_be_one) {
    ASSERT_TRUE(save_to_encrypted_file(home, ours));
    const Path file = home / "cxm_account.enc";
    const std::string good = platform::read_file(file).value(),
                      key = platform::read_file(home / "cxm_account.key").value();
    // 12 bytes are too few for the file, 13 and 27 pass that check but are too few to decrypt. The
    // fourth case is sealed with another key, and the last one decrypts to broken JSON.
    const std::vector<std::pair<std::string, std::string>> cases{
        {good.substr(0, 12), "Encrypted file too small"},
        {good.substr(0, 13), "Failed to decrypt account data: Encrypted payload too small"},
        {good.substr(0, 27), "Failed to decrypt account data: Encrypted payload too small"},
        {platform::seal(to_json(ours), "elsewhere"), "Failed to decrypt account data: Failed to decrypt: "},
        {platform::seal(R"({"key_1":"CXL-ABCDEF)", key), "Failed to parse decrypted account data: "},
    };
    for (const auto& [content, line] : cases) {
        write(file, content);
        // Two cases share one message and the log is not emptied between them, so the growth is
        // compared and not the total.
        const std::size_t before = log.count(line);
        EXPECT_FALSE(start().is_linked());
        EXPECT_EQ(log.count(line), before + 1) << line;
        // Only the 12-byte file is deleted. The larger ones stay, though they cannot be read
        // either.
        EXPECT_EQ(fs::exists(file), content.size() > 12) << line;
    }
    write(file, good);
    // Without its key the intact file must be neither deleted nor overwritten. This start is the
    // sixth to fall back on the keyring, after the five cases.
    fs::remove(home / "cxm_account.key");
    EXPECT_FALSE(start().is_linked());
    EXPECT_EQ(platform::read_file(file), good);
    EXPECT_EQ(log.count("Loading CXM credentials from keyring"), cases.size() + 1);
}

TEST_F(Linked, the_plain_file_goes_with_or_without_a_keyring) {
    for (const bool is_locked : {false, true}) {
        // The encrypted file of the round before would win over the plain one, so it has to go
        // first.
        fs::remove(home / "cxm_account.enc");
        keyring->is_locked = is_locked;
        write("cxm_account.json", to_json(ours));
        EXPECT_EQ(start().current_account(), ours);
        EXPECT_FALSE(fs::exists(home / "cxm_account.json"));
        EXPECT_EQ(load_from_encrypted_file(home).value(), ours);
    }
    EXPECT_EQ(keyring->entries["cxm_key_2"], ours.key_2);
    // An encrypted link exists by now, so the plain file is dropped without being taken over,
    // whether it holds a valid pair or broken JSON.
    for (const std::string& content : {to_json(other), std::string(R"({"key_1":"CXL-ABCDEF)")}) {
        write("cxm_account.json", content);
        EXPECT_EQ(start().current_account(), ours) << "the newer link stays";
        EXPECT_FALSE(fs::exists(home / "cxm_account.json"));
    }
}

TEST_F(Linked, a_link_that_nothing_takes_changes_nothing) {
    LinkedAccount account = start();
    ASSERT_TRUE(account.save(ours));
    // Without the folder the file cannot be written, so the save succeeds through the keyring
    // alone. Once that is locked too, the account can only come from what the object remembers.
    fs::remove_all(home);
    EXPECT_TRUE(account.save(ours)) << "the keyring has it";
    keyring->is_locked = true;
    EXPECT_FALSE(account.save(other));
    EXPECT_EQ(account.current_account(), ours);
}

TEST_F(Linked, unlinking_holds_though_the_keyring_is_locked) {
    ASSERT_TRUE(start().save(ours));
    keyring->is_locked = true;
    // The locked keyring keeps its entries here, so the old keys are still in it when it opens
    // again. The next start must not link with them but remove them, and leave nothing in the
    // folder.
    start().clear_account();
    EXPECT_FALSE(start().is_linked());
    keyring->is_locked = false;
    EXPECT_FALSE(start().is_linked());
    EXPECT_TRUE(keyring->entries.empty());
    EXPECT_TRUE(fs::is_empty(home));

    keyring->is_locked = true;
    start().clear_account();
    ASSERT_TRUE(start().save(other));
    EXPECT_EQ(start().current_account(), other) << "a new link ends the unlinking";
}

TEST_F(Linked, who_shares_a_keyring_does_not_wait_for_it_again) {
    const platform::Keyring first(keyring, 1ms), second = first.beside(std::make_shared<MadeUpKeyring>());
    const auto read = [](platform::SecretStore& entries) { return entries.read("any"); };
    {
        // Holding the gate makes the first read hang, and it is given up after 1 ms. The second
        // keyring has a free store of its own, but refuses at once because the first is still
        // waiting.
        const std::lock_guard hanging(keyring->gate);
        EXPECT_EQ(first.ask(read).error().code, platform::Keyring::silent);
        EXPECT_EQ(second.ask(read).error().text, "The keyring has not answered yet");
    }
    // The hanging read ends some time after the gate opens, so this asks again about every
    // millisecond and gives up after 60,000 tries.
    for (int tries = 0; !second.ask(read); ++tries, std::this_thread::sleep_for(1ms))
        ASSERT_LT(tries, 60'000);
}

TEST_F(Linked, links_at_the_same_time_end_with_the_same_keys_everywhere) {
    LinkedAccount account = start();
    for (int round = 0; round < 5; ++round) {
        {
            // Both threads are joined at the end of this block, so the checks below see finished
            // saves. Either link may win, and the file, the keyring and the object only have to
            // agree.
            const std::jthread one([&] { (void)account.save(ours); }),
                two([&] { (void)account.save(other); });
        }
        EXPECT_EQ(load_from_encrypted_file(home).value(), account.current_account());
        EXPECT_EQ(keyring->entries["cxm_key_1"], account.current_account()->key_1);
    }
}

}
}
