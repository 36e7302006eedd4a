import type { Handlers } from "../base/index.ts";
import { withdrawSettled } from "../interactions/index.ts";
import { readPreference, writePreference } from "../store/index.ts";
import { approvalSettings, changeApproval, setPolicy } from "./approval.ts";
import { autoCleanup, cleanupRecords, setAutoCleanup } from "./cleanup.ts";
import { allGrants, revokeGrant } from "./grants.ts";
import { selfEvolution } from "./self-evolution.ts";
import { readWebFile } from "./web-files.ts";

export const SECURITY_ROUTES = {
  approvalSettings,
  changeApprovalSettings(backend, { body }) {
    changeApproval(backend, body);
    withdrawSettled(backend);
    return approvalSettings(backend);
  },
  setSecurityPolicy(backend, { params, body }) {
    setPolicy(backend, params.id, body.enabled);
    withdrawSettled(backend);
    return approvalSettings(backend);
  },
  grants: (backend) => ({ grants: allGrants(backend) }),
  revokeGrant(backend, { params }) {
    revokeGrant(backend, params.id);
    return { ok: true };
  },
  readWebFile: (backend, { body }) => readWebFile(backend, body),
  autoCleanup,
  setAutoCleanup(backend, { body }) {
    setAutoCleanup(backend, body.autoCleanupEnabled);
    return autoCleanup(backend);
  },
  cleanupRecords: (backend, { query }) => cleanupRecords(backend, query.search, query.page),
  watermark: ({ store }) => ({ waterMarkSwitch: readPreference(store, "watermark") ?? false }),
  setWatermark({ store }, { body }) {
    writePreference(store, "watermark", body.waterMarkSwitch);
    return body;
  },
  selfEvolution: (backend) => ({ selfEvolution: selfEvolution(backend) }),
  setSelfEvolution({ store }, { body }) {
    writePreference(store, "selfEvolution", body.selfEvolution);
    return { ...body, success: true };
  },
} satisfies Partial<Handlers>;
