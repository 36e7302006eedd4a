/** A person or an agent that does random actions, and passes the results on to the model. */
import { setImmediate as nextTask } from "node:timers/promises";
import { errorCode, getOrCreate } from "../../../shared/index.ts";
import type { OpRecord } from "../../ops/index.ts";
import type { CloseStatus, NativeSlidesWorkspace, WorkspaceEvent } from "../index.ts";
import { DocumentModel, type Edges } from "./document-model.ts";
import { agent, FIT_WIDTH, move, person } from "./edits.ts";

/** Refusals that can occur only because another actor was faster. */
const EXPECTED_REFUSALS = new Set([
  "ACCESS_CLOSING",
  "ACCESS_NOT_FOUND",
  "CHANGED_BY_PERSON",
  "DOCUMENT_BUSY",
  "DOCUMENT_NOT_ACCEPTING_WRITES",
  "REDO_EMPTY",
  "SAVE_QUEUE_SESSION_FULL",
  "STALE_REVISION",
  "STEP_HELD_BY_RUN",
  "UNDO_EMPTY",
  "UNDO_OVERTAKEN",
  "WORKSPACE_QUIESCING",
]);
const MAX_PAGES = 6;

export interface World {
  readonly workspace: NativeSlidesWorkspace;
  readonly paths: readonly string[];
  readonly actors: RandomActor[];
  /** For each path, the openings by document id, the oldest first. */
  readonly openings: Map<string, Map<string, DocumentModel>>;
  /** How often each action went through. */
  readonly tally: Map<string, number>;
}

export interface Seat {
  readonly path: string;
  readonly token: string;
  readonly documentId: string;
  readonly model: DocumentModel;
  view?: { readonly token: string; readonly events: WorkspaceEvent[] };
}

/** Whole numbers below a bound, the same for the same seed. */
export function randomNumbers(seed: number): (bound: number) => number {
  let state = seed >>> 0;
  return (bound) => {
    state = (Math.imul(state, 1664525) + 1013904223) >>> 0;
    return Math.floor((state / 2 ** 32) * bound);
  };
}

export class RandomActor {
  seat: Seat | undefined;
  readonly #world: World;
  readonly #workspace: NativeSlidesWorkspace;
  readonly #name: string;
  readonly #random: (bound: number) => number;

  /** The actions with their weights. */
  readonly #actions: [name: string, weight: number, act: (seat: Seat) => Promise<unknown>][] = [
    ["edit", 12, (seat) => this.#edit(seat)],
    ["undo", 5, (seat) => this.#undoOrRedo(seat, "undo")],
    ["redo", 3, (seat) => this.#undoOrRedo(seat, "redo")],
    ["run", 2, (seat) => this.#hold(seat, "run")],
    ["compound", 2, (seat) => this.#hold(seat, "compound")],
    [
      "save",
      2,
      async ({ token, model }) =>
        model.noteSave((await this.#workspace.save(token, undefined, { besideRun: true })).sourceRevision),
    ],
    ["checkpoint", 1, ({ token }) => this.#workspace.checkpointRecovery(token)],
    ["close", 4, (seat) => this.#close(seat)],
    ["crash", 1, (seat) => this.#crash(seat)],
  ];

  constructor(world: World, name: string, seed: number) {
    this.#world = world;
    this.#workspace = world.workspace;
    this.#name = name;
    this.#random = randomNumbers(seed);
  }

  async act(): Promise<void> {
    await this.#dawdle();
    const [name, , act] = this.#pick(this.#actions.flatMap((action) => Array(action[1]).fill(action)));
    const { seat } = this;
    await orRefused((seat ? act(seat) : this.#enter()).then(() => this.#count(seat ? name : "enter")));
  }

  /** If another actor closes the document, a person's agents lose their access, too. */
  forgetSeatIfGone(): void {
    try {
      if (this.seat) this.#workspace.documentMetrics(this.seat.token);
    } catch {
      this.seat = undefined;
    }
  }

  async #enter(): Promise<void> {
    const workspace = this.#workspace;
    const host = this.#name.startsWith("agent") ? this.#pick(this.#world.actors).seat : undefined;
    const path = host?.path ?? this.#pick(this.#world.paths);
    const { accessToken: token, documentId } = await (host
      ? workspace.attachActorToAccess(host.token, agent(this.#name))
      : workspace.open(person(this.#name), { path, fitWidthPx: FIT_WIDTH }));
    const openings = getOrCreate(this.#world.openings, path, () => new Map());
    const seat = { path, token, documentId, model: getOrCreate(openings, documentId, () => new DocumentModel()) };
    this.seat = seat;
    if (!host) await this.#watch(seat, workspace.attachView);
  }

  async #watch(seat: Seat, attach: NativeSlidesWorkspace["attachView"]): Promise<void> {
    const events: WorkspaceEvent[] = [];
    const { viewToken } = await attach(seat.token, { fitWidthPx: FIT_WIDTH, sink: (event) => events.push(event) });
    seat.view = { token: viewToken, events };
  }

  /** Returns the new revision, if there is one. */
  async #edit({ token, model }: Seat, runId?: string): Promise<number | undefined> {
    const { slideCount, revision } = this.#workspace.documentMetrics(token);
    const [command, apply, isStructural] = this.#someEdit(slideCount);
    const expectedRevision = isStructural ? revision : () => this.#revisionAtTurn(token);
    const receipt = await this.#workspace.mutateBatch(token, { commands: [command], expectedRevision, runId });
    if (receipt.kind === "no-change") return undefined;
    model.note(receipt.revisionAfter, { kind: "edit", apply, inRun: runId !== undefined });
    return receipt.revisionAfter;
  }

  #someEdit(slideCount: number): [OpRecord, (edges: Edges) => Edges, boolean] {
    const [slide, x, choice] = [this.#random(slideCount), this.#random(1000), this.#random(10)];
    if (choice === 0 && slideCount < MAX_PAGES) {
      const duplicate = (edges: Edges) => [...edges.slice(0, slide + 1), ...edges.slice(slide)];
      return [{ op: "duplicateSlide", target: { slide } }, duplicate, true];
    }
    if (choice === 1 && slideCount > 1) {
      return [{ op: "deleteSlide", target: { slide } }, (edges) => edges.toSpliced(slide, 1), true];
    }
    return [move(slide, x), (edges) => edges.with(slide, x), false];
  }

  async #undoOrRedo({ token, model }: Seat, kind: "undo" | "redo"): Promise<void> {
    model.note((await this.#workspace[kind](token, () => this.#revisionAtTurn(token))).revisionAfter, { kind });
  }

  /**
   * Holds the document for a run or a compound operation. A close or a quiesce may cancel it meanwhile. In any case it
   * has ended when this returns.
   */
  async #hold(seat: Seat, kind: "run" | "compound"): Promise<void> {
    const workspace = this.#workspace;
    const { token, model } = seat;
    const id = `${kind}:${this.#name}-${this.#random(1e9)}`;
    const start = { runId: id, compoundId: id, expectedRevision: workspace.documentMetrics(token).revision };
    const [begin, commit, cancel] =
      kind === "run"
        ? [workspace.beginExclusiveRun, workspace.commitExclusiveRun, workspace.cancelExclusiveRun]
        : [workspace.beginCompoundOperation, workspace.completeCompoundOperation, workspace.cancelCompoundOperation];
    await begin(token, start);
    let last: number | undefined;
    for (let left = this.#random(4); left > 0; left--) {
      await this.#dawdle();
      last = (await orRefused(this.#edit(seat, id), "TRANSACTION_REJECTED")) ?? last;
    }
    const committed = this.#random(3) > 0 && (await orRefused<object>(commit(token, id), "TRANSACTION_REJECTED"));
    if (!committed) await orRefused<object>(cancel(token, id), "TRANSACTION_REJECTED");
    if (last === undefined) return;
    if (committed) model.note(last, { kind: "commit-run" });
    else model.note(last + 1, { kind: "cancel-run" });
  }

  async #close({ token, model }: Seat): Promise<void> {
    let status = await this.#workspace.beginCloseAccess(token);
    while (status.status === "blocked") status = await this.#unblock(status);
    if (status.status === "closed") return;
    await this.#dawdle();
    const decision = this.#pick(["save", "discard", "cancel"] as const);
    await this.#workspace.resolveAccessClose(status.handle, decision);
    if (decision !== "cancel") model.decision = decision;
    this.#count(`close with ${decision}`);
  }

  async #unblock({ handle, operations, documentId }: CloseStatus & { status: "blocked" }): Promise<CloseStatus> {
    const operationIds = operations.filter(({ cancellable }) => cancellable).map(({ operationId }) => operationId);
    const proceed = this.#workspace.continueAccessClose;
    // The listed run may have ended, and the access may have been closed together with another one.
    if (this.#random(2))
      await orRefused(proceed(handle, { kind: "cancel-operations", operationIds }), "INVALID_REQUEST");
    const status = await orRefused(proceed(handle, { kind: "wait", timeoutMs: 50 }), "INVALID_REQUEST");
    return status ?? { status: "closed", documentId };
  }

  async #crash(seat: Seat): Promise<void> {
    const { view, token } = seat;
    if (!view) return;
    delete seat.view;
    await this.#workspace.containRendererCrash(token, view.token);
    const reattach = () => orRefused(this.#watch(seat, this.#workspace.reattachCrashContainedView));
    while (!seat.view && this.seat)
      await this.#dawdle()
        .then(nextTask)
        .then(reattach)
        .then(() => this.forgetSeatIfGone());
  }

  async #revisionAtTurn(token: string): Promise<number> {
    await this.#dawdle();
    return this.#workspace.documentMetrics(token).revision;
  }

  /** Waits for a few steps or whole tasks, so that other actors can overtake this one. */
  async #dawdle(): Promise<void> {
    for (let steps = this.#random(4); steps > 0; steps--) await (this.#random(3) === 0 ? nextTask() : undefined);
  }

  #pick<T>(choices: readonly T[]): T {
    const choice = choices[this.#random(choices.length)];
    if (choice === undefined) throw new Error("Nothing to choose from");
    return choice;
  }

  #count(name: string): void {
    this.#world.tally.set(name, (this.#world.tally.get(name) ?? 0) + 1);
  }
}

async function orRefused<T>(work: Promise<T>, alsoExpected?: string): Promise<T | undefined> {
  try {
    return await work;
  } catch (error) {
    const code = errorCode(error) ?? "";
    if (EXPECTED_REFUSALS.has(code) || code === alsoExpected) return undefined;
    throw error;
  }
}
