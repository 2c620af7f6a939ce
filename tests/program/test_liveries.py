import contextlib
import hashlib
import io
import json
import pathlib
import shutil
import sqlite3
import stat
import tempfile
import unittest
import zipfile

from program import DATA, Program, Refused, wait_until
from service import Service

U = "aaaaaaaa-0000-4000-8000-000000000001"
KEYS = {"key1": "CXL-ABCDEF", "key2": "VAL-234567"}
MANIFEST, UPLOAD = "/cxl/liveries/community-manifest", "/cxl/liveries/upload"
DECALS = ["decals.json", "decals.png", "decals_0.dds", "decals_1.dds"]


def bundle_of(files):
    packed = io.BytesIO()
    with zipfile.ZipFile(packed, "w", zipfile.ZIP_DEFLATED) as archive:
        for name, content in files.items():
            archive.writestr(name, content)
    return packed.getvalue()


class Liveries(unittest.TestCase):
    def setUp(self):
        self.service = self.enterContext(Service())
        self.home = pathlib.Path(tempfile.mkdtemp())
        self.customs = (self.home / ".steam/steam/steamapps/compatdata/805550/pfx/drive_c/users/steamuser"
                        / "Documents/Assetto Corsa Competizione/Customs")
        self.liveries = self.customs / "Liveries"
        self.liveries.mkdir(parents=True)

    def write(self, file, text, encoding="utf-8"):
        (self.customs / file).parent.mkdir(parents=True, exist_ok=True)
        (self.customs / file).write_text(text, encoding)

    def program(self, **environment):
        return Program(**{"HOME": str(self.home), "CORVEX_SERVICE": self.service.address} | environment)

    def offer(self, bundle, uuid=U):
        self.service.files[f"/bundles/{uuid}"] = bundle
        return {"liveryUuid": uuid, "carModel": "ferrari_296_gt3", "raceNumber": 51, "bundleSize": len(bundle),
                "bundleUrl": f"{self.service.address}/bundles/{uuid}", "bundleChecksum": hashlib.sha256(bundle).hexdigest()}

    def lying_there(self):
        return {str(file.relative_to(self.liveries)): file.read_text() for file in self.liveries.rglob("*") if file.is_file()}

    def write_night(self):
        for name in DECALS:
            self.write(f"Liveries/Night/{name}", "picture")
        self.write("Liveries/Night/decals.json", '{"raceNumber":12}', "utf-16-le")
        self.write("Cars/1.json", '{"carModelType":30,"customSkinName":"NIGHT"}', "utf-16-le")

    def test_the_liveries_of_this_machine_need_no_service_and_outlive_an_install_that_was_ended(self):
        self.write_night()
        self.write("Liveries/Half/decals.png", "")
        self.write("Liveries/None/preview.png", "")
        with self.program(CORVEX_SERVICE="") as program:
            scan = program.command("scan_acc_liveries")
            self.assertEqual((scan["total_count"], scan["valid_count"], len(scan["errors"])), (3, 2, 1))
            self.assertEqual([(each["folder_name"], each["car_model"], each["car_name"], each["is_uploadable"],
                               each["metadata"]["race_number"], pathlib.Path(each["preview_path"]).name)
                              for each in scan["liveries"]],
                             [("Half", "unknown", "Unknown", False, 0, "decals.png"),
                              ("Night", "bmw_m4_gt3", "BMW M4 GT3", True, 12, "decals.png")])
            program.click("a[href='/car/liveries']")
            program.wait_for_page("Half", "Night", "This build has no livery service, so liveries cannot be shared.")

            old, new = {"decals.png": "old", "decals_0.dds": "old"}, {"decals.png": "new", "decals_1.dds": "new"}
            for folders, version in (({U: old, f".{U}.installing": {"decals.png": "ne"}}, old),
                                     ({f".{U}.previous": old, f".{U}.installing": new}, old),
                                     ({U: new, f".{U}.previous": old}, new),
                                     ({U: new, f".{U}.previous": {"decals.png": "old"}}, new)):
                shutil.rmtree(self.liveries)
                for folder, files in folders.items():
                    for name, content in files.items():
                        self.write(f"Liveries/{folder}/{name}", content)
                self.assertEqual([each["folder_name"] for each in program.command("scan_acc_liveries")["liveries"]], [U])
                self.assertEqual([each.name for each in self.liveries.iterdir()], [U])
                self.assertEqual(self.lying_there(), {f"{U}/{name}": content for name, content in version.items()})

    def test_what_is_sent_and_what_is_fetched_stays_within_the_liveries(self):
        self.write_night()
        with self.program(LC_ALL="C") as program:
            night = KEYS | {"communityId": "c1", "carModel": "bmw_m4_gt3", "liveryPath": "Night"}
            for change, error in (({"liveryPath": "../Cars"}, '^"path contained a parent-dir'),
                                  ({"carModel": "unknown"}, "I do not know which car")):
                with self.assertRaisesRegex(Refused, error):
                    program.command("upload_livery_to_community", **night | change)
            self.assertEqual(program.command("upload_livery_to_community", **night)["status"], "pending")
            [upload] = self.service.got(UPLOAD)
            self.assertEqual([part.name for part in upload.parts], ["key_1", "key_2", "communityId", "carModel", "liveryBundle"])
            with zipfile.ZipFile(io.BytesIO(upload.parts[-1].content)) as archive:
                self.assertEqual((archive.namelist(), archive.read("decals.json")), (DECALS, b'{"raceNumber":12}'))
            shutil.rmtree(self.liveries / "Night")

            link = zipfile.ZipInfo("decals_2.png")
            link.external_attr = (stat.S_IFLNK | 0o777) << 16
            bundle = bundle_of({"../x.png": "", "\\x.png": "", link: "/etc/passwd", "Röt.png": "red"})
            livery = KEYS | self.offer(bundle)
            self.assertEqual(program.command("download_and_install_livery", **livery), {"installPath": str(self.liveries / U)})
            self.assertEqual(self.lying_there(), {f"{U}/Röt.png": "red"})

            (self.home / "bundle.zip").write_bytes(bundle)
            self.service.next("/endless", endless=True)
            self.service.next("/large", text="x", cut_off=100 << 20)
            for change, error in (({"bundleUrl": f"file://{self.home}/bundle.zip"}, '^"Download failed: '),
                                  ({"bundleUrl": f"{self.service.address}/gone"}, "answered with status 404"),
                                  ({"bundleUrl": f"{self.service.address}/endless"}, r"Bundle too large: 104\d{6} bytes"),
                                  ({"bundleUrl": f"{self.service.address}/large"}, r"104857601 bytes \(max 100 MB\)"),
                                  ({"bundleChecksum": "0"}, "is damaged"), ({"liveryUuid": "../Cars"}, "not safe")):
                with self.assertRaisesRegex(Refused, error):
                    program.command("download_and_install_livery", **livery | change)

    def test_one_press_gets_the_liveries_of_all_communities(self):
        good = self.offer(bundle_of({"decals.png": "red", "car.json": '{"teamName":"Rosso","carModelType":3}'}))
        damaged = self.offer(b"other bytes", "damaged") | {"bundleChecksum": good["bundleChecksum"]}
        self.service.data["/cxl/driverinfo"]["communities"] = [
            {"id": name, "name": name, "role": "member", "liveryCount": 2} for name in ("Closed", "Open")]
        self.service.manifests["Open"] = [good, damaged]
        with self.program() as program:
            def count(table):
                [file] = program.data.glob(f"{DATA}/*/data/corvex_lumora.db")
                with contextlib.closing(sqlite3.connect(file)) as store:
                    return store.execute(f"SELECT COUNT(*) FROM {table}").fetchone()[0]

            program.command("verify_cxm_keys", **KEYS)
            program.click("a[href='/car/liveries']")
            program.wait_for_page("closed", "Not installed")
            program.click("main button.main")
            program.wait_for_page("Installed: 1. Failed: 1.", "Failed to fetch manifest: closed", "Checksum mismatch for damaged",
                                  "Last synced", "Install again")
            self.assertEqual(count("livery_sync_state"), 1)
            car = (self.customs / f"Cars/cxm_{U}.json").read_text()
            self.assertEqual(len(car.split("\n")), 32)
            self.assertEqual([json.loads(car)[key] for key in ("carModelType", "raceNumber", "teamName", "customSkinName")],
                             [32, 51, "Rosso", U])

            manifests = len(self.service.got(MANIFEST))
            again = program.command("sync_all_communities", **KEYS)
            self.assertEqual((again["totalNew"], again["totalUpdated"], again["totalFailed"], len(again["results"])), (0, 0, 1, 2))
            self.assertEqual((len(self.service.got(MANIFEST)) - manifests, len(self.service.got(f"/bundles/{U}"))), (2, 1))

            shutil.rmtree(self.liveries / U)
            self.service.manifests = {"Closed": [], "Open": [good]}
            synced, _, scan = program.script(
                "return await Promise.all(['sync_all_communities', 'download_and_install_livery', 'scan_acc_liveries']"
                ".map((command) => shell.invoke(command, arguments[0])))", KEYS | good)
            self.assertEqual((synced["totalFailed"], scan["errors"], count("installed_liveries")), (0, [], 1))
            self.assertEqual(self.lying_there(), {f"{U}/decals.png": "red"})

            self.service.next("/cxl/driverinfo", delay=600)
            asked = len(self.service.got("/cxl/driverinfo"))
            program.click("main button.main")
            wait_until(lambda: len(self.service.got("/cxl/driverinfo")) > asked, what="the next sync")
            self.assertEqual(program.close_window(), 0)  # without waiting for it


if __name__ == "__main__":
    unittest.main()
