import { basename, dirname, join } from "node:path";
import { setTimeout as sleep } from "node:timers/promises";
import {
  AgentLoop,
  type AgentMessage,
  type Instruction,
  type RunResult,
  sanitizeAgentPayload,
} from "../../ai-core/index.ts";
import { type AgentRecord, SKILL_DOCUMENT, type Thread, type TurnOutcome } from "../../shared/conversation/index.ts";
import { compact, deferred } from "../../shared/index.ts";
import { agentSkill, loopSetup, replyEvents } from "../agent-loop/index.ts";
import { agentById } from "../agents/index.ts";
import { type Backend, isDiskFull, logFailure } from "../base/index.ts";
import { TurnConnectors } from "../connectors/index.ts";
import { liesIn } from "../files/index.ts";
import { TurnSecrets } from "../interactions/index.ts";
import { explainFailure, modelFor, pictureModelOf, type StoredModel } from "../models/index.ts";
import { TurnSlides, TurnWorkbook } from "../office/index.ts";
import { findTeam, TeamAtWork } from "../teams/index.ts";
import { Reply } from "../threads/index.ts";
import type { TurnContext } from "../tools/index.ts";
import { continuationNote } from "./continuing.ts";
import { closeFollowUps, markApplied } from "./follow-ups.ts";
import { instructionOf, instructionText } from "./instruction.ts";
import type { WaitingMessage } from "./queue.ts";
import { readTranscript, saveTranscript, withLossNoted, withStopNoted } from "./transcript.ts";

const MAX_TOOL_TURNS = 120;
const FULL_DISK_PAUSE_MS = 3000;
/** The time limit at shutdown for a turn that only waits to hear what became of its document. */
const ENDING_TIMEOUT_MS = 1000;

const CUT_OFF_NOTICE = "回答达到模型的输出长度上限，已被截断。可以让它继续。";
const TURN_LIMIT_NOTICE = "本轮的工具调用次数已达上限。可以让它继续。";

/** One agent's answer to one message, from its first event to its last. */
export class Turn {
  readonly request: WaitingMessage;
  readonly reply: Reply;
  readonly #backend: Backend;
  readonly #thread: Thread;
  readonly #slides: TurnSlides;
  readonly #workbook: TurnWorkbook;
  readonly #connectors: TurnConnectors;
  readonly #model: StoredModel | undefined;
  readonly #team: TeamAtWork | undefined;
  readonly #loop: AgentLoop;
  readonly #secrets = new TurnSecrets();
  readonly #goingOn: string;
  readonly #decisions: TurnContext["decisions"] = new Map();
  readonly #written = new Set<string>();
  readonly #ended = deferred();
  readonly #onEnd: (outcome: TurnOutcome) => void;
  /** The follow-ups that the model hasn't read yet, by message id. */
  readonly #followUps = new Map<string, Instruction>();
  /** The ids of the follow-ups that the model has read. */
  readonly #applied: string[] = [];
  /** The text of the answer's last request. */
  #lastWords = "";
  /** Signals that the backend stops. It waits a moment for turns that are about to end. */
  readonly #parting = new AbortController();
  #phase: "running" | "ending" | "abandoned" = "running";

  constructor(backend: Backend, thread: Thread, request: WaitingMessage, onEnd: (outcome: TurnOutcome) => void) {
    const team = findTeam(backend, request.agentId);
    const agent = team?.leader.agent ?? agentById(backend, request.agentId);
    const model = modelFor(backend, thread, agent);
    const reply = new Reply(backend, thread.id, request.agentId);
    const slides = new TurnSlides(backend, thread, reply, request);
    const workbook = new TurnWorkbook(backend, thread, reply);
    this.request = request;
    this.reply = reply;
    this.#backend = backend;
    this.#thread = thread;
    this.#slides = slides;
    this.#workbook = workbook;
    this.#model = model;
    this.#onEnd = onEnd;
    this.#goingOn = continuationNote(backend, thread.id, request.content);
    const secrets = this.#secrets;
    this.#takeSecretsOf(request.id);
    const connectors = new TurnConnectors(backend);
    this.#connectors = connectors;
    const shared = { secrets, decisions: this.#decisions, written: this.#written };
    const context = { backend, thread, reply, slides, workbook, connectors, ...shared };
    const setupOf = (one: AgentRecord) =>
      loopSetup(backend, {
        model: modelFor(backend, thread, one),
        pictureModel: pictureModelOf(backend, one),
        contextBudget: one.contextBudget,
        secrets,
        inTeam: team !== undefined,
      });
    this.#team = team && new TeamAtWork(team, context, setupOf);
    this.#loop = new AgentLoop({
      ...setupOf(agent),
      skill: agentSkill(agent, context, this.#team?.leading),
      history: readTranscript(backend.store, thread.id),
      maxTurns: MAX_TOOL_TURNS,
      takeFollowUps: () => this.#takeFollowUps(),
      events: {
        ...replyEvents({ reply, connectors, documents: [slides, workbook] }, model?.contextWindow),
        onTurnEnd: () => {
          slides.noteAnswersRead();
          workbook.noteAnswersRead();
          this.#inPassing(() => this.#saveTranscript());
        },
        onDone: (result) => this.#finish(result),
        onError: (error) => this.#fail(error),
      },
    });
  }

  /** Opens the reply, and stores what a restart needs to know of this turn. */
  open(): void {
    this.reply.add({
      type: "system_info",
      metadata: compact({ model: this.#model?.name, provider: this.#model?.providerName }),
    });
    this.#team?.open();
    this.reply.save();
    this.#saveTranscript([...this.#loop.messages, this.#asked]);
  }

  async run(): Promise<void> {
    const [{ text, images }] = await Promise.all([
      instructionOf(this.#backend, this.#thread, this.request, this.#goingOn),
      this.#slides.begin(),
      // A request from a slides editor is about its presentation alone.
      this.#slides.isConfined || this.#workbook.begin(),
      this.#slides.isConfined || this.#connectors.arrive(),
    ]);
    if (this.#phase === "running") this.#loop.run(text, images);
    else if (this.#phase === "ending") this.#end("stopped");
  }

  get takesFollowUps(): boolean {
    return this.#phase === "running";
  }

  addFollowUp(messageId: string, instruction: Instruction): void {
    this.#takeSecretsOf(messageId);
    this.#decisions.clear();
    this.#followUps.set(messageId, instruction);
    this.#team?.hearPerson(instruction.text);
  }

  /** Stops the turn. Resolves when the reply has ended. */
  stop(): Promise<void> {
    if (this.#phase === "running") this.#phase = "ending";
    this.#loop.cancel();
    return this.#ended.promise;
  }

  /**
   * Abandons the turn because the backend stops. The next backend finds the reply unfinished, as after a kill, unless
   * it is about to end.
   */
  async abandon(): Promise<void> {
    if (this.#phase === "ending") {
      this.#parting.abort();
      await Promise.race([this.#ended.promise, sleep(ENDING_TIMEOUT_MS)]);
    }
    if (this.#backend.turns.get(this.#thread.id) !== this) return;
    this.#phase = "abandoned";
    this.#loop.reset();
    this.#ended.resolve();
    this.reply.close();
    return this.#leaveEditors(false);
  }

  #takeSecretsOf(messageId: string): void {
    this.#secrets.add(this.#backend.secrets.get(messageId));
    this.#backend.secrets.delete(messageId);
  }

  get #asked(): AgentMessage {
    return { role: "user", text: sanitizeAgentPayload(instructionText(this.#backend, this.request, this.#goingOn)) };
  }

  #saveTranscript(messages = this.#loop.messages): void {
    saveTranscript(this.#backend.store, this.#thread.id, this.#secrets.withoutThoughts(messages));
  }

  #saveReply(): void {
    this.reply.save();
    for (const inputId of this.#applied) markApplied(this.#backend, this.#thread.id, inputId);
  }

  /** Saves during a turn. A failure, as on a full disk, doesn't end the turn: the data is saved again at its end. */
  #inPassing(save: () => void): void {
    try {
      save();
    } catch (error) {
      logFailure("saving a running turn", error);
    }
  }

  #takeFollowUps(): Instruction[] {
    const taken = [...this.#followUps];
    if (taken.length === 0) return [];
    this.#followUps.clear();
    for (const [inputId] of taken) {
      this.reply.add({ type: "follow_up", inputId });
      this.#applied.push(inputId);
    }
    this.#inPassing(() => this.#backend.store.transaction(() => this.#saveReply()));
    return taken.map(([, instruction]) => instruction);
  }

  #finish({ text, cancelled, truncated, turnLimit }: RunResult): void {
    this.#lastWords = text;
    const content = (truncated && CUT_OFF_NOTICE) || (turnLimit && TURN_LIMIT_NOTICE);
    if (content) this.reply.add({ type: "system_info", notice: { variant: "warning", content, canGoOn: true } });
    if (!cancelled) this.#deliverForgotten();
    this.#end(cancelled ? "stopped" : "completed");
  }

  /** Delivers files that the model has announced but not handed over, because it forgot to or was interrupted. */
  #deliverForgotten(): void {
    const delivered = new Set(this.reply.message?.extra?.sendFileReady?.events.flatMap(({ paths }) => paths));
    const results = join(this.#thread.projectPath, "output");
    const isResult = (path: string) =>
      dirname(path) === results || (basename(path) === SKILL_DOCUMENT && liesIn(results, path));
    const paths = [...this.#written].filter((path) => isResult(path) && !delivered.has(path));
    if (paths.length > 0) this.reply.add({ type: "send_file_ready", paths, metadata: { isQuiet: true } });
  }

  #fail(error: string): void {
    this.#deliverForgotten();
    this.reply.add({ type: "error", error: { ...explainFailure(error), serial: this.reply.invocationId } });
    this.#end("failed");
  }

  /** Ends the reply, once the person can edit again and has the card of the saved file. */
  #end(outcome: TurnOutcome): void {
    this.#phase = "ending";
    this.#leaveEditors(outcome === "completed")
      .then(() => this.#phase === "ending" && this.#close(outcome))
      .catch((error) => logFailure("ending a turn", error));
  }

  async #leaveEditors(isComplete: boolean): Promise<void> {
    const { signal } = this.#parting;
    await Promise.all([this.#slides.finish(isComplete, signal), this.#workbook.finish(isComplete, signal)]);
  }

  #close(outcome: TurnOutcome): void {
    this.reply.add({ type: "done", outcome });
    this.#ended.resolve();
    this.#store(outcome);
  }

  /** Stores the answer. On a full disk the thread stays busy until there is room, so that nothing of it is lost. */
  #store(outcome: TurnOutcome): void {
    const isOver = this.#backend.turns.get(this.#thread.id) !== this;
    if (this.#phase === "abandoned" || isOver) return;
    try {
      try {
        this.#backend.store.transaction(() => {
          this.#saveReply();
          const { messages } = this.#loop;
          const said = outcome === "stopped" ? withStopNoted(messages, this.#asked, this.#lastWords) : messages;
          this.#saveTranscript(this.#slides.isLost || this.#workbook.isLost ? withLossNoted(said) : said);
          closeFollowUps(this.#backend, this.#thread.id, this.reply.messageId, outcome);
        });
      } catch (error) {
        if (isDiskFull(error)) throw error;
        logFailure("storing an answer", error);
      }
      this.#onEnd(outcome);
    } catch (error) {
      logFailure("ending a turn", error);
      if (isDiskFull(error)) setTimeout(() => this.#store(outcome), FULL_DISK_PAUSE_MS);
    }
  }
}
