/**
 * The engine's part in a close without a question, with a page that prepares, saves and verifies as the test specifies.
 */
import type {
  PersistedReceipt,
  ResidentCloseReply,
  ResidentCloseRequest,
  ResidentCloseState,
  SaveHandoffSource,
  SaveResult,
} from "../../../../shared/workbook/index.ts";
import type { Sheets } from "../state/sheets.ts";

const digest = (letter: string) => letter.repeat(64);

export class ResidentPage {
  dirty = false;
  busy = false;
  hasTarget = true;
  hasLostFile = false;
  state: ResidentCloseState | undefined;
  mutationRevision = 4;
  sessionId = "session";
  sha256 = digest("a");
  outcome: SaveResult | null = null;
  readonly phases: string[] = [];

  readonly sheets: Partial<Sheets> = {
    getSheetsWorkbookPath: () => undefined,
    getSheetsResidentSource: (_, owner) => this.#source(owner),
    getSheetsResidentActivity: () => ({
      ready: true,
      busy: this.busy,
      hasTarget: this.hasTarget,
      needsSaveAs: !this.hasTarget,
    }),
    hasSheetsLostFile: async () => this.hasLostFile,
    hasReportedSheetsChanges: () => false,
    beginSheetsResidentClose: () => void this.phases.push("begin"),
    requestSheetsResidentPhase: async (_, request) => this.#answer(request),
    releaseSheetsResidentClose: async (_, request) => this.#answer(request),
    inspectSheetsResidentSave: () => this.outcome,
  };

  #source({ workbookSessionId, rendererEpoch }: Pick<SaveHandoffSource, "workbookSessionId" | "rendererEpoch">) {
    return { workbookSessionId, rendererEpoch, sessionId: this.sessionId, sha256: this.sha256 };
  }

  #answer(request: ResidentCloseRequest): ResidentCloseReply {
    const { phase, source } = request;
    this.phases.push(phase);
    if (phase === "save") {
      this.dirty = false;
      this.outcome = {
        status: "persisted-not-adopted",
        receipt: this.#receipt(source),
        candidate: { state: "unavailable" },
      };
    }
    const receipt = this.outcome && "receipt" in this.outcome && phase === "verify" ? this.outcome.receipt : null;
    const state = phase === "release" ? "released" : (this.state ?? (this.dirty ? "dirty" : "clean"));
    const { mutationRevision } = this;
    return { ...request, state, mutationRevision, userStateDigest: digest("d"), receipt };
  }

  #receipt(source: SaveHandoffSource): PersistedReceipt {
    const { mutationRevision } = this;
    const capture = { saveId: "save", mutationRevision, payloadDigest: digest("b"), userStateDigest: digest("d") };
    return { source, capture, artifactSha256: digest("c"), target: { path: "/p/a.xlsx", expectedDigest: null } };
  }
}
