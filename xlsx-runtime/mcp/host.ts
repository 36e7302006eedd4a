import type { SurfaceHandle, TaskUsageSnapshot } from "../../shared/surfaces/index.ts";
import type {
  XlsxAgentReplyEnvelope,
  XlsxHostRequest,
  XlsxToolName,
  XlsxToolProfile,
} from "../../shared/workbook/index.ts";

/** Identifies a page and its file within the host. It is never sent to clients. */
interface WorkbookIdentity {
  readonly handle: string;
  readonly generation: number;
}

/** The agent that makes a request. */
export interface XlsxAgentIdentity {
  readonly threadId: string;
  readonly clientId?: string | undefined;
  /** The editor that the agent works in. If it is undefined, the thread's current workbook is used. */
  readonly surface?: SurfaceHandle | undefined;
  /** The workbook that the agent works on. It doesn't change when the person opens another one. */
  readonly workbook?: WorkbookIdentity | undefined;
  readonly toolProfile: XlsxToolProfile;
}

/** The state of a workbook that an agent has seen. A plan for it is refused if the workbook has changed since. */
export type SeenWorkbook = Pick<XlsxAgentReplyEnvelope, "workbookSessionId" | "rendererEpoch"> & {
  readonly revision: number;
};

export interface OpenWorkbookInfo {
  readonly identity: WorkbookIdentity;
  readonly title: string;
  /** Undefined for a workbook without a file. */
  readonly path?: string | undefined;
}

/** The program that shows the workbooks. Its methods throw an error if a request is refused. */
export interface XlsxMcpHost {
  /** The workbook that the agent would work on. */
  describeWorkbook(agent: XlsxAgentIdentity): OpenWorkbookInfo;
  callWorkbook(
    agent: XlsxAgentIdentity,
    tool: XlsxToolName | XlsxHostRequest,
    input: unknown,
    seen?: SeenWorkbook,
  ): Promise<XlsxAgentReplyEnvelope>;
  /** Returns the path of the written file. */
  saveWorkbook(agent: XlsxAgentIdentity): Promise<string>;
  /** Opens the file beside the thread, and makes it the thread's workbook. */
  openWorkbook?(path: string, threadId: string): Promise<SurfaceHandle>;
  updateTaskUsage?(usage: TaskUsageSnapshot): void;
}
