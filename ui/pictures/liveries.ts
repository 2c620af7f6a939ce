import type { Community, Livery, LiverySubmission, RemoteLivery } from "../src/bridge/contract";
import type { Recording } from "../src/bridge/recorded";
import type { Picture } from "./recordings";

const livery = (folder_name: string, car_model: string, car_name: string, is_uploadable: boolean) =>
  ({
    ...{ id: folder_name, folder_name, path: `/Liveries/${folder_name}`, car_model, car_name, is_uploadable },
    ...{ size_bytes: 23_400_000, last_modified: 1773480605 },
  }) as Livery;

const community = (id: string, name: string, canUploadLiveries: boolean) =>
  ({ id, name, canUploadLiveries, logoUrl: null }) as Community;

const offered = (liveryUuid: string, carModel: string, teamName: string | null, raceNumber: number | null) =>
  ({ liveryUuid, carModel, teamName, raceNumber, previewUrl: "http://elsewhere.example/plain.png" }) as RemoteLivery;

export const liveries: Recording = {
  scan_acc_liveries: {
    liveries: [
      livery("Night", "bmw_m4_gt3", "BMW M4 GT3", true),
      livery("Sunset #12 2026", "porsche_992_gt3_r", "Porsche 992 GT3 R", false),
      livery("Unfinished", "unknown", "Unknown", false),
    ],
    errors: ["None: This folder holds no livery textures."],
    ...{ total_count: 4, valid_count: 3, duration_ms: 2 },
  },
};

export const linked: Recording = {
  is_cxm_linked: true,
  get_cxm_account: { key_1: "CXL-ABCDEF", key_2: "VAL-234567", linked_at: 0 },
  get_cxm_communities: [community("c1", "Sunday Endurance", true), community("c2", "GT4 Rookies", false)],
  get_community_livery_manifest: ({ communityId }) => ({
    ...{ communityId, communityName: "", updatedAt: "" },
    liveries: communityId === "c1" ? [offered("a", "ferrari_296_gt3", "Rosso", 51), offered("b", "bmw_m4_gt3", null, 7)] : [],
  }),
  check_livery_sync_status: { a: "installed", b: "not_installed" },
  get_last_livery_sync_time: null,
  get_my_livery_submissions: [
    {
      ...offered("c", "bmw_m4_gt3", "Apex Racing", 12),
      ...{ communityName: "Sunday Endurance", submittedAt: "2026-03-14T09:30:05Z" },
      ...{ status: "rejected", rejectionReason: "The number plate must stay white." },
    } as unknown as LiverySubmission,
  ],
};

export const liveriesPictures: Record<string, Picture> = {
  liveries: { path: "/car/liveries", answers: linked },
  "liveries-no-service": { path: "/car/liveries", answers: { get_cxm_profile_url: "" } },
};
