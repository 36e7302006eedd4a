/** A member of a team during a run. It remembers the whole run, and does one task at a time. */
import { randomUUID } from "node:crypto";
import { type AgentEvents, AgentLoop, type AgentSkill, type Instruction } from "../../ai-core/index.ts";
import type { MemberEvent } from "../../shared/conversation/index.ts";
import { AsyncMutex, shortened } from "../../shared/index.ts";
import type { AgentContext, LoopSetup } from "../agent-loop/index.ts";
import type { TurnConnectors } from "../connectors/index.ts";
import type { Reply } from "../threads/index.ts";

const MAX_TOOL_TURNS = 60;
/**
 * How many characters of a tool's input or output are stored. Everything that members do is stored with the reply, each
 * second while it runs.
 */
const DETAIL_LENGTH = 2000;

const CUT_OFF_NOTE = "(This was cut off at the output limit.)";
const SILENT_NOTE = "(It ended without a word.)";

type Said = Omit<MemberEvent, "id" | "memberName" | "timestamp" | "taskId" | "displayMessageId">;

export class Member {
  readonly #name: string;
  readonly #reply: Reply;
  readonly #connectors: TurnConnectors;
  readonly #loop: AgentLoop;
  readonly #oneAtATime = new AsyncMutex();
  readonly #heard: Instruction[] = [];
  /** The member's text since its last tool call. */
  #said = "";
  /** The results that the member had given before a teammate sent a message. */
  #earlierResults: string[] = [];
  #task: { readonly taskId: string; readonly displayMessageId: string } | undefined;
  #settle: { resolve(text: string): void; reject(error: Error): void } | undefined;

  constructor(name: string, { reply, connectors }: AgentContext, skill: AgentSkill, setup: LoopSetup) {
    this.#name = name;
    this.#reply = reply;
    this.#connectors = connectors;
    this.#loop = new AgentLoop({
      ...setup,
      skill,
      maxTurns: MAX_TOOL_TURNS,
      takeFollowUps: () => this.#takeHeard(),
      events: this.#events(),
    });
  }

  get isWorking(): boolean {
    return this.#task !== undefined;
  }

  /** Takes a teammate's message, which the member reads with its next step or its next task. */
  hear(text: string): void {
    this.#heard.push({ text });
  }

  /** Runs a task, and returns the member's final text. `begin` is called when it starts. */
  work(taskId: string, instruction: string, signal: AbortSignal, begin: () => void): Promise<string> {
    return this.#oneAtATime.run(async () => {
      signal.throwIfAborted();
      begin();
      this.#task = { taskId, displayMessageId: randomUUID() };
      this.#status("working");
      const cancel = () => this.#loop.cancel();
      signal.addEventListener("abort", cancel);
      try {
        const heard = this.#heard.splice(0).map(({ text }) => text);
        this.#earlierResults = [];
        const text = await new Promise<string>((resolve, reject) => {
          this.#settle = { resolve, reject };
          this.#loop.run([...heard, instruction].join("\n\n"));
        });
        signal.throwIfAborted();
        this.#add(randomUUID(), { kind: "final" });
        this.#status("idle");
        return text;
      } catch (error) {
        this.#status(signal.aborted ? "idle" : "failed");
        throw error;
      } finally {
        signal.removeEventListener("abort", cancel);
        this.#task = undefined;
      }
    });
  }

  /**
   * Takes the messages from teammates. A message that arrives after the member has given its result may not change
   * that, so the answer to it is added to the result.
   */
  #takeHeard(): Instruction[] {
    const heard = this.#heard.splice(0);
    if (heard.length > 0 && this.#said) this.#earlierResults.push(this.#said);
    this.#said = "";
    return heard;
  }

  #events(): AgentEvents {
    let piece: { readonly id: string; readonly kind: "text" | "thinking" } | undefined;
    const words = (kind: "text" | "thinking") => (whole: string, content: string) => {
      if (!content) return;
      if (kind === "text") this.#said = whole;
      // The text of a later request is a separate piece.
      if (piece?.kind !== kind || whole === content) piece = { id: randomUUID(), kind };
      this.#add(piece.id, { kind, content });
    };
    return {
      onText: words("text"),
      onThinking: words("thinking"),
      onToolStart: ({ id: toolCallId, name: toolName, input }) => {
        const title = this.#connectors.titleOf(toolName);
        this.#add(randomUUID(), {
          kind: "tool_call",
          toolName,
          ...(title && { title }),
          toolCallId,
          content: shortened(JSON.stringify(input), DETAIL_LENGTH),
        });
      },
      onToolExecuted: ({ call: { id: toolCallId, name: toolName }, execution: { output, isError } }) => {
        this.#said = "";
        this.#add(randomUUID(), {
          kind: "tool_result",
          toolName,
          toolCallId,
          content: shortened(isError ? `Error: ${output}` : output, DETAIL_LENGTH),
        });
      },
      onDone: ({ text, truncated }) => {
        const result = [...this.#earlierResults, text, truncated && CUT_OFF_NOTE].filter(Boolean).join("\n\n");
        this.#settle?.resolve(result || SILENT_NOTE);
      },
      onError: (error) => this.#settle?.reject(new Error(error)),
    };
  }

  #add(id: string, said: Said): void {
    this.#reply.add({ type: "team_event", event: { id, memberName: this.#name, ...this.#task, ...said } });
  }

  #status(status: "working" | "idle" | "failed"): void {
    this.#reply.add({ type: "team_member", memberName: this.#name, status });
  }
}
