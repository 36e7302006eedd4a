/** A host without a browser, whose workbooks have pages that record all messages to them. */
import { mkdtempSync } from "node:fs";
import { rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import type { DesktopPage } from "@quorvel/desktop";
import { onTestFinished } from "vitest";
import { WORKBOOK_CHANNELS, type WorkbookEvent } from "../../../../shared/workbook/index.ts";
import { assembleHost } from "../assembly.ts";
import type { WorkbookHost, XlsxHostOptions } from "../state/host.ts";
import type { XlsxHostedWorkbook } from "../state/hosted.ts";
import type { Sheets } from "../state/sheets.ts";

/** An object that only has these members. If the host uses another one, the test fails. */
export function partly<Whole>(members: Partial<Whole>): Whole {
  return members as Whole;
}

export function createTestHost(options: Partial<XlsxHostOptions> = {}, sheets: Partial<Sheets> = {}): WorkbookHost {
  const userData = mkdtempSync(join(tmpdir(), "quorvel-workbooks-"));
  onTestFinished(() => rm(userData, { recursive: true, force: true, maxRetries: 20 }));
  const app = partly<XlsxHostOptions["app"]>({
    paths: partly<XlsxHostOptions["app"]["paths"]>({ userData }),
    system: partly<XlsxHostOptions["app"]["system"]>({ clipboard: partly({}) }),
  });
  const host = assembleHost(partly({ app, mode: "embedded", processToken: "", ...options }), partly(sheets));
  host.supervisor = partly({});
  return host;
}

export interface TestWorkbook {
  readonly hosted: XlsxHostedWorkbook;
  readonly page: { isDestroyed: boolean };
  /** The name and payload of each event, in the order in which they were sent. */
  readonly sent: [name: string, payload: unknown][];
}

let lastPageId = 0;

/** Adds a workbook whose page is ready. */
export function addTestWorkbook(host: WorkbookHost, more: Partial<XlsxHostedWorkbook> = {}): TestWorkbook {
  const id = ++lastPageId;
  const sent: TestWorkbook["sent"] = [];
  const nameOf = (channel: string) =>
    Object.keys(WORKBOOK_CHANNELS).find((name) => WORKBOOK_CHANNELS[name as WorkbookEvent] === channel) ?? channel;
  const page = {
    id,
    isDestroyed: false,
    send: (channel: string, payload: unknown) => sent.push([nameOf(channel), payload]),
    setInputBlocked() {},
  };
  const hosted: XlsxHostedWorkbook = {
    identity: { handle: `xlsx:${id}`, generation: 1 },
    workbookSessionId: `xlsx-workbook:${id}`,
    page: partly<DesktopPage>(page as Partial<DesktopPage>),
    window: partly({}),
    view: undefined,
    host: "main",
    filePath: `/p/${id}.xlsx`,
    ownerThreadId: undefined,
    visible: true,
    cutouts: [],
    display: { title: `${id}.xlsx`, dirty: false, documentState: "ready" },
    rendererState: "ready",
    eventCursor: 0,
    subscribers: new Set(),
    rendererEpoch: 1,
    agentCapability: `page capability ${id}`,
    agentEpochInvalidated: false,
    revision: 0,
    sidecarEpoch: 0,
    resyncGeneration: 0,
    resident: { state: "unknown", busy: true, activityRevision: 0, lastActivityAt: 0 },
    externalRevision: 0,
    accessClosed: false,
    crashRecoveryUsed: false,
    subscriptions: [],
    ...more,
  };
  host.hosted.set(hosted.identity.handle, hosted);
  return { hosted, page, sent };
}
