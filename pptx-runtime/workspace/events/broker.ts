import { type Deferred, deferred } from "../../../shared/index.ts";
import type { EventContent, EventDraft, EventSink, FullState, WorkspaceEvent } from "./records.ts";

const DEFAULT_MAX_QUEUED_PER_SINK = 64;

interface Recipient {
  readonly viewToken: string;
  readonly sink: EventSink;
  readonly onDetach: (() => void) | undefined;
  queue: WorkspaceEvent[];
  /** The queue is being sent, or is about to be. */
  pumping: boolean;
  /** Whether the queue has overflowed. The view then gets no events until it has received a full state. */
  resyncPending: boolean;
}

/**
 * Numbers the events of a document and sends them to its views. Publishing only queues an event. Each view is served
 * separately, so that a slow one doesn't delay others. If a view's queue gets too long, the view has to read the
 * document again.
 */
export class EventBroker {
  readonly #documentId: string;
  readonly #maxQueuedPerSink: number;
  readonly #recipients = new Map<string, Recipient>();
  #sequence = 0;
  #idle: Deferred<void> | undefined;

  constructor(options: { documentId: string; maxQueuedPerSink?: number }) {
    const { documentId, maxQueuedPerSink = DEFAULT_MAX_QUEUED_PER_SINK } = options;
    if (!Number.isInteger(maxQueuedPerSink) || maxQueuedPerSink < 1) {
      throw new TypeError("maxQueuedPerSink must be a positive integer");
    }
    this.#documentId = documentId;
    this.#maxQueuedPerSink = maxQueuedPerSink;
  }

  register(viewToken: string, sink: EventSink, onDetach?: () => void): void {
    if (this.#recipients.has(viewToken)) throw new Error(`event sink already exists: ${viewToken}`);
    this.#recipients.set(viewToken, { viewToken, sink, onDetach, queue: [], pumping: false, resyncPending: false });
  }

  unregister(viewToken: string): boolean {
    const recipient = this.#recipients.get(viewToken);
    if (!recipient) return false;
    this.#recipients.delete(viewToken);
    recipient.queue = [];
    recipient.onDetach?.();
    this.#wakeIfIdle();
    return true;
  }

  publish(revision: number, stateId: string, drafts: readonly EventDraft[]): void {
    for (const { targetViewToken, projectedViewToken, ...content } of drafts) {
      const event = this.#numbered(content, revision, stateId);
      for (const recipient of this.#recipients.values()) {
        if (targetViewToken !== undefined && targetViewToken !== recipient.viewToken) continue;
        this.#offer(recipient, recipient.viewToken === projectedViewToken ? { ...event, projected: true } : event);
      }
    }
  }

  /**
   * Sends a full state in place of all events that the view hasn't received yet, and lets further events reach it
   * again.
   */
  publishFullState(viewToken: string, revision: number, stateId: string, payload: FullState): void {
    const recipient = this.#recipients.get(viewToken);
    if (!recipient) return;
    recipient.resyncPending = false;
    recipient.queue = [this.#numbered({ kind: "full-state", payload }, revision, stateId)];
    this.#pump(recipient);
  }

  /** Resolves when every view has received its events. */
  async flush(): Promise<void> {
    if (this.#isIdle()) return;
    this.#idle ??= deferred();
    await this.#idle.promise;
  }

  #numbered(content: EventContent, revision: number, stateId: string): WorkspaceEvent {
    const head = { kind: content.kind, documentId: this.#documentId, eventSequence: ++this.#sequence };
    return { ...head, revision, stateId, ...content };
  }

  #offer(recipient: Recipient, event: WorkspaceEvent): void {
    if (recipient.resyncPending) return;
    if (recipient.queue.length < this.#maxQueuedPerSink) recipient.queue.push(event);
    else {
      const payload = { reason: "event-backpressure", viewToken: recipient.viewToken } as const;
      recipient.resyncPending = true;
      recipient.queue = [this.#numbered({ kind: "resync-required", payload }, event.revision, event.stateId)];
    }
    this.#pump(recipient);
  }

  #pump(recipient: Recipient): void {
    if (recipient.pumping) return;
    recipient.pumping = true;
    // A timer could take up to 15.6 ms on Windows, which is the interval of its clock.
    setImmediate(() => void this.#drain(recipient));
  }

  async #drain(recipient: Recipient): Promise<void> {
    try {
      for (let event = recipient.queue.shift(); event; event = recipient.queue.shift()) await recipient.sink(event);
    } catch {
      if (this.#recipients.get(recipient.viewToken) === recipient) this.unregister(recipient.viewToken);
    } finally {
      recipient.pumping = false;
      this.#wakeIfIdle();
    }
  }

  #isIdle(): boolean {
    return [...this.#recipients.values()].every(({ pumping }) => !pumping);
  }

  #wakeIfIdle(): void {
    if (!this.#isIdle()) return;
    this.#idle?.resolve();
    this.#idle = undefined;
  }
}
