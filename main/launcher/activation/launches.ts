/** Receives the requests of further launches, which arrive by the command line, the lock or two files. */
import type { Launch } from "@quorvel/desktop";
import { errorMessage } from "../../../shared/index.ts";
import { appendLog, decksAmong, isSchemeUri, parseActivationUri } from "../../base/index.ts";
import { logMain, tryOrLog } from "../log.ts";
import { queueReopen } from "../quit/intent.ts";
import type { Launcher } from "../state.ts";
import { createEnvelope, readPptxActivationData } from "./envelope.ts";
import { passOnLaunch } from "./hand-over.ts";
import { RelayFile } from "./relay-file.ts";
import { claimPptxActivations, spoolFolder } from "./spool.ts";
import { queueXlsxDocuments } from "./workbooks.ts";

const POLL_MS = 500;
const MAX_REMEMBERED_IDS = 1024;
const LOGGED_URI_LENGTH = 80;

/**
 * Handles this launch's own request. Its workbooks are opened once their host has started or failed, and nothing else
 * waits for that.
 */
export function takeOwnLaunch(launcher: Launcher): void {
  void launcher.decks.add(decksAmong(launcher.args, process.cwd()));
  launcher.activations.dispatchActivation(parseActivationUri(launcher.args.find(isSchemeUri) ?? ""));
}

export function queueDocuments(launcher: Launcher, args: readonly string[]): void {
  void launcher.decks.add(decksAmong(args, process.cwd()));
  queueXlsxDocuments(launcher, args, process.cwd());
}

export function onSecondLaunch(launcher: Launcher, { args, workingFolder, data }: Launch): void {
  const { app, installation } = launcher;
  appendLog(`[main] second-instance event, argv=${JSON.stringify(args.map(withoutUriQuery))}`);
  const uri = args.find(isSchemeUri);
  const { paths = decksAmong(args, workingFolder), id } = readPptxActivationData(data) ?? {};
  queueXlsxDocuments(launcher, args, workingFolder);
  if (launcher.quitting) {
    queueReopen(launcher);
    void tryOrLog("shutdown activation relay", () =>
      passOnLaunch(installation.system, app.paths, uri, createEnvelope(paths, id)),
    );
    return;
  }
  new RelayFile(installation.system, app.paths).clear();
  queuePptxDocuments(launcher, paths, id);
  // At the start there is no window yet, and the new one will be brought to the front anyway.
  if (launcher.mainWindow.getMainWindow()) launcher.mainWindow.bringToFront();
  else logMain("second-instance: main window unavailable/destroyed, deferring bring-to-front", "WARN");
  launcher.activations.dispatchActivation(parseActivationUri(uri ?? ""));
}

/** Watches the two files. During a quit they are left alone, for the relaunched program or for a later check. */
export function watchLaunchFiles(launcher: Launcher): void {
  const relayFile = new RelayFile(launcher.installation.system, launcher.app.paths);
  let lastComplaint = "";
  const look = () => {
    if (launcher.quitting) return;
    takeRelayed(launcher, relayFile.take());
    try {
      consumePptxActivationSpool(launcher);
      lastComplaint = "";
    } catch (error) {
      const complaint = errorMessage(error);
      if (complaint !== lastComplaint) logMain(`PPTX activation spool unavailable: ${complaint}`, "WARN");
      lastComplaint = complaint;
    }
  };
  look();
  setInterval(look, POLL_MS).unref();
}

function takeRelayed({ mainWindow, activations }: Launcher, uri: string | undefined): void {
  if (uri === undefined) return;
  if (uri) logMain(`activation relay picked up payload: ${withoutUriQuery(uri).slice(0, LOGGED_URI_LENGTH)}`);
  else logMain("activation relay: plain knock, restoring window");
  const activation = parseActivationUri(uri);
  if (activation.kind === "none") mainWindow.bringToFront();
  else activations.dispatchActivation(activation, "relay activation");
}

function consumePptxActivationSpool(launcher: Launcher): void {
  for (const { envelope, finish } of claimPptxActivations(spoolFolder(launcher.app.paths.userData))) {
    queuePptxDocuments(launcher, envelope.paths, envelope.id);
    finish();
  }
}

function queuePptxDocuments(launcher: Launcher, paths: readonly string[], activationId: string | undefined): void {
  const handled = launcher.handledPptxActivationIds;
  if (activationId !== undefined) {
    if (handled.has(activationId)) return;
    const [oldest = ""] = handled.add(activationId);
    if (handled.size > MAX_REMEMBERED_IDS) handled.delete(oldest);
  }
  void launcher.decks.add(decksAmong(paths, process.cwd()));
}

function withoutUriQuery(arg: string): string {
  return /^[a-z]+:\/\//i.test(arg) ? arg.replace(/[?#].*/s, "") : arg;
}
