/** Calls the control routes of the workbook editor's agent server, which runs in the desktop's main process. */
import { z } from "zod";
import type { Thread } from "../../../shared/conversation/index.ts";
import { CodedError, ended, errorMessage } from "../../../shared/index.ts";
import { XLSX_CAPABILITY_HEADER, XLSX_PROCESS_TOKEN_HEADER } from "../../../xlsx-runtime/mcp/portable.ts";
import type { EditorServerSettings } from "../../base/index.ts";
import { knownSchema } from "../document-memory.ts";
import { connectMcp, type McpConnection } from "../mcp-connection.ts";
import { UsageReports } from "../usage-reports.ts";

/** The workbook's page may have to start first, and a save may write much data. */
const REQUEST_TIMEOUT_MS = 90_000;

const WorkbookSchema = z.object({ title: z.string(), path: z.string().optional() });
const AdmissionSchema = z.object({ capability: z.string(), workbook: WorkbookSchema });
const SavedSchema = z.object({ path: z.string() });
const OpenedSchema = z.object({ error: z.string().optional() });

declare module "../../base/state.ts" {
  interface Backend {
    readonly workbookServer: WorkbookServer | undefined;
  }
}

/** A refusal of the workbook editor, whose code tells the reason. */
export class WorkbookRefusal extends CodedError {}

const CLOSED = "XLSX_WORKBOOK_BINDING_UNAVAILABLE";
const CLOSING = "XLSX_WORKBOOK_CLOSING";
const UNREACHABLE = "The workbook editor cannot be reached";

/** Explanations for the model, which can tell the person. */
const REASONS: Readonly<Record<string, string>> = {
  XLSX_SAVE_AS_REQUIRED: "It has no file yet, so the person has to choose where it is saved",
  XLSX_SAVE_CANCELLED: "The person has cancelled the save. What was changed is still in the open workbook",
  XLSX_FILE_CHANGED:
    "Another program has changed or removed the file meanwhile, so it was not saved. What was changed is still in the open workbook. Ask the person whether to replace the file or to keep both: they are given the choice when they save it in the editor",
  XLSX_SAVE_FAILED: "The file could not be written. What was changed is still in the open workbook",
  [CLOSED]: "The workbook has been closed",
  [CLOSING]: "The person is just closing the workbook",
};

/** Tells whether a request or a tool failed because the person has closed the workbook. */
export function isWorkbookClosed(error: unknown): boolean {
  return error instanceof WorkbookRefusal ? error.code === CLOSED : errorMessage(error).startsWith(CLOSED);
}

/** Tells whether a call failed because the person is closing the workbook and is deciding about its changes. */
export function isWorkbookClosing(error: unknown): boolean {
  return error instanceof WorkbookRefusal && error.code === CLOSING;
}

export function isUnreachable(error: unknown): boolean {
  return errorMessage(error) === UNREACHABLE;
}

export type Admission = z.infer<typeof AdmissionSchema>;

export class WorkbookServer {
  readonly usage: UsageReports;
  readonly #url: string;
  readonly #processToken: string;

  constructor({ url, processToken }: EditorServerSettings) {
    this.#url = url;
    this.#processToken = processToken;
    this.usage = new UsageReports((usage) =>
      this.#post("/task-usage", usage).catch((error) => {
        // A desktop without surfaces has none to protect.
        if (!(error instanceof WorkbookRefusal)) throw error;
      }),
    );
  }

  /** Admits a turn to the workbook that the thread works on now. */
  async admit({ id: threadId }: Thread, invocationId: string): Promise<Admission> {
    const request = { threadId, invocationId, toolProfile: "navigation" };
    return AdmissionSchema.parse(await this.#post("/bootstrap", request));
  }

  connect({ capability }: Admission): Promise<McpConnection> {
    return connectMcp(new URL("/mcp", this.#url), { [XLSX_CAPABILITY_HEADER]: capability });
  }

  /** Opens a file beside the thread, which works on it from then on. */
  async open({ id: threadId }: Thread, path: string): Promise<void> {
    const { error } = OpenedSchema.parse(await this.#post("/open", { threadId, path }));
    if (error !== undefined) throw new Error(error);
  }

  /** Saves the workbook, and returns the path of the file. */
  async save({ capability }: Admission): Promise<string> {
    return SavedSchema.parse(await this.#post("/save", { capability })).path;
  }

  /**
   * Describes the workbook as it is now, since the person may save it under another name at any moment. Fails if they
   * have closed it.
   */
  async describe({ capability }: Admission): Promise<Admission["workbook"]> {
    return WorkbookSchema.parse(await this.#post("/describe", { capability }));
  }

  /** Reads what the agent knows of its workbook. Undefined while the agent doesn't know where the cells are. */
  async remember({ capability }: Admission): Promise<z.infer<typeof knownSchema> | undefined> {
    const { known } = z.object({ known: knownSchema.optional() }).parse(await this.#post("/remember", { capability }));
    return known;
  }

  async recall({ capability }: Admission, recalled: object): Promise<void> {
    await this.#post("/recall", { capability, ...recalled });
  }

  release({ capability }: Admission): Promise<void> {
    return ended(this.#post("/release", { capability }));
  }

  async #post(route: string, body: object): Promise<unknown> {
    const response = await fetch(new URL(route, this.#url), {
      method: "POST",
      headers: { [XLSX_PROCESS_TOKEN_HEADER]: this.#processToken },
      body: JSON.stringify(body),
      redirect: "error",
      signal: AbortSignal.timeout(REQUEST_TIMEOUT_MS),
    }).catch((cause) => Promise.reject(new Error(UNREACHABLE, { cause })));
    const answer: unknown = await response.json();
    if (response.ok) return answer;
    const { error } = z.object({ error: z.string() }).parse(answer);
    throw new WorkbookRefusal(error, REASONS[error] ?? `The workbook editor refused: ${error}`);
  }
}
