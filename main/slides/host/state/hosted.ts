import type { DesktopView } from "@quorvel/desktop";
import type { BlockingOperation } from "../../../../pptx-runtime/workspace/index.ts";
import type { HostedEditorIdentity, HostedRecord } from "../../../editor-surface/index.ts";
import type { Editor } from "./editor.ts";
import type { SlidesHost } from "./host.ts";

/** An editor in a view of a shell window. It is kept when its page is replaced. */
export interface HostedEditor extends HostedRecord {
  readonly shellKey: string;
  editor: Editor;
  view: DesktopView;

  /** Whether a slide show is running. The view then fills the window, whatever slot the page has set. */
  presenting: boolean;

  reclaiming: boolean;
  lastActivityAt: number;
  aiEditingActive: boolean;

  /** The running crash recovery. It never fails. */
  containing?: Promise<void> | undefined;
  close?: HostedClose | undefined;
}

/** A running close. Meanwhile, the page isn't rebuilt and no crash is handled. */
export interface HostedClose {
  readonly ended: Promise<void>;
  end(): void;
  /** The handle of the workspace's close, while that waits for a decision or for operations. */
  handle?: string;
  operations: readonly BlockingOperation[];
}

export function findHosted({ hosted }: SlidesHost, { handle, generation }: HostedEditorIdentity) {
  const found = hosted.get(handle);
  return found?.identity.generation === generation ? found : undefined;
}

export function requireHosted(host: SlidesHost, identity: HostedEditorIdentity): HostedEditor {
  const hosted = findHosted(host, identity);
  if (hosted) return hosted;
  throw new Error(host.hosted.has(identity.handle) ? "Stale hosted editor generation" : "Unknown hosted editor");
}

export function assertNotReclaiming({ reclaiming }: HostedEditor): void {
  if (reclaiming) throw new Error("PPT 正在保存并释放，请稍后重新打开");
}
