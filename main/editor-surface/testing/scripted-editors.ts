/** Hosted editors without pages or documents. A test changes their fields, or replaces one of the host's operations. */
import type { HostedEditorSnapshot, SurfaceBounds, SurfaceCutout } from "../../../shared/surfaces/index.ts";
import type {
  HostedCloseResult,
  HostedEditorActivity,
  HostedEditorDelivery,
  HostedEditorEvent,
  HostedEditorHost,
  HostedEditorIdentity,
} from "../hosted-editor.ts";

class ScriptedEditor {
  generation = 1;
  rendererState: HostedEditorSnapshot["rendererState"] = "loading";
  eventCursor = 0;
  dirty = false;
  visible = false;
  reclaiming = false;
  bounds?: SurfaceBounds;
  cutouts?: readonly SurfaceCutout[];
  activity: HostedEditorActivity = { lastActivityAt: 0, busy: false, canAutoClose: true, isInUse: false };
  /** The actions on the document and its view, in order. */
  readonly history: string[] = [];
  readonly subscribers = new Set<(delivery: HostedEditorDelivery) => void>();

  constructor(readonly handle: string) {}

  get snapshot(): HostedEditorSnapshot {
    const { handle, generation, dirty, rendererState, eventCursor } = this;
    const display = { title: `${handle}.pptx`, dirty, documentState: "ready" } as const;
    return { identity: { handle, generation }, display, rendererState, eventCursor };
  }

  emit(event: HostedEditorEvent): void {
    const envelope = { identity: this.snapshot.identity, sequence: ++this.eventCursor, event };
    for (const subscriber of [...this.subscribers]) subscriber({ kind: "event", envelope });
  }

  becomeReady(): void {
    this.rendererState = "ready";
    this.emit({ kind: "renderer-ready" });
  }

  rebind(): void {
    const oldGeneration = this.generation++;
    this.rendererState = "loading";
    this.emit({
      kind: "binding-changed",
      oldGeneration,
      newGeneration: this.generation,
      display: this.snapshot.display,
    });
  }
}

const CLOSED: HostedCloseResult = { kind: "closed", documentRetained: false };

/** An editor's close handle and its recovery handle are its own handle. */
export function scriptedEditors(): { host: HostedEditorHost; made: ScriptedEditor[] } {
  const made: ScriptedEditor[] = [];
  const named = (handle: string) => {
    const editor = made.find((each) => each.handle === handle);
    if (!editor || editor.history.includes("destroyed")) throw new Error("Unknown hosted editor");
    return editor;
  };
  const current = ({ handle, generation }: HostedEditorIdentity) => {
    if (named(handle).generation !== generation) throw new Error("Stale hosted editor generation");
    return named(handle);
  };
  const host: HostedEditorHost = {
    async createHostedEditor() {
      const editor = new ScriptedEditor(`deck${made.length + 1}`);
      made.push(editor);
      return editor.snapshot;
    },
    setHostedBounds: (identity, bounds) => Object.assign(current(identity), { bounds }),
    setHostedVisible: (identity, visible, cutouts) => Object.assign(current(identity), { visible, cutouts }),
    setHostedReclaiming: (identity, reclaiming) => void Object.assign(current(identity), { reclaiming }),
    focusHostedEditor: current,
    getHostedActivity: (identity) => current(identity).activity,
    flushHostedEditor: async () => ({ kind: "flushed" }),
    beginClose: async (identity) =>
      current(identity).dirty ? { kind: "decision-required", handle: identity.handle, dirty: true } : CLOSED,
    async resolveClose(handle, decision) {
      named(handle).history.push(decision);
      return CLOSED;
    },
    continueClose: async () => CLOSED,
    async cancelClose(handle) {
      named(handle).history.push("cancelled");
      return named(handle).snapshot;
    },
    destroyHostedEditor: async (identity) => void current(identity).history.push("destroyed"),
    async recover(handle, action) {
      if (action === "close-with-recovery") return { kind: "closed-with-recovery" };
      if (action === "save-recovery-copy") return { kind: "recovery-copy-saved" };
      named(handle).rebind();
      return { kind: "rebuilt", snapshot: named(handle).snapshot };
    },
    snapshotAndSubscribe({ handle, expectedGeneration }, handler) {
      const { snapshot, subscribers, generation } = named(handle);
      if (expectedGeneration !== generation) return { kind: "stale-binding", current: snapshot };
      subscribers.add(handler);
      return { kind: "subscribed", snapshot, unsubscribe: () => subscribers.delete(handler) };
    },
  };
  return { host, made };
}
