/** A team that works on a message. The leader has the turn's own loop and assigns tasks, and the members do them. */
import { randomUUID } from "node:crypto";
import type { AgentRecord, TeamProfile } from "../../shared/conversation/index.ts";
import { errorMessage } from "../../shared/index.ts";
import { type AgentContext, type LoopSetup, type Offer, ownFolderNote, skillWith } from "../agent-loop/index.ts";
import { explainFailure } from "../models/index.ts";
import { skillsPrompt } from "../skills/index.ts";
import type { Reply } from "../threads/index.ts";
import { readSkill } from "../tools/index.ts";
import { Member } from "./member.ts";
import { leaderPrompt, memberPrompt } from "./prompts.ts";
import { SharedFiles } from "./shared-files.ts";
import { TaskBoard } from "./task-board.ts";
import type { Team } from "./teams.ts";
import { assignTasks, messageTeam } from "./tools.ts";

const STOPPED = "The person stopped it.";

interface Assignment {
  readonly id: string;
  readonly title: string;
  readonly assignee: string;
  readonly instructions: string;
  readonly dependsOn: readonly string[];
}

type Outcome = { readonly text: string } | { readonly failure: string };

export class TeamAtWork {
  readonly profile: TeamProfile;
  /** The tools that only the leader has. Undefined if there are no other members. */
  readonly leading: Offer | undefined;
  readonly #reply: Reply;
  readonly #board: TaskBoard;
  readonly #members: ReadonlyMap<string, Member>;
  readonly #outcomes = new Map<string, Promise<Outcome>>();

  constructor(team: Team, turn: AgentContext, setupOf: (agent: AgentRecord) => LoopSetup) {
    const { profile, members } = team;
    const names = members.map((member) => member.profile.memberName);
    const files = new SharedFiles();
    this.profile = profile;
    if (names.length > 0) {
      const tools = [assignTasks(this, names)];
      this.leading = { prompt: () => leaderPrompt(team), tools: () => tools };
    }
    this.#reply = turn.reply;
    this.#board = new TaskBoard(turn.thread.id, turn.reply);
    this.#members = new Map(
      members.map((member) => {
        const { agent, profile: own } = member;
        const name = own.memberName;
        const others = names.filter((other) => other !== name);
        const skills = skillsPrompt(turn.backend, agent);
        const tools = [
          ...files.toolsOf(name),
          ...(skills ? [readSkill] : []),
          ...(others.length > 0 ? [messageTeam(this, name, others)] : []),
        ];
        const prompt = [memberPrompt(member, profile), ownFolderNote(turn.thread), skills].filter(Boolean).join("\n\n");
        const skill = skillWith(agent.id, turn, {
          prompt: () => [prompt, turn.connectors.prompt].filter(Boolean).join("\n\n"),
          tools: () => [...tools, ...turn.connectors.tools],
        });
        return [name, new Member(name, turn, skill, setupOf(agent))];
      }),
    );
  }

  open(): void {
    this.#reply.add({ type: "team_ready", teamProfile: this.profile });
  }

  /**
   * Assigns tasks, and waits until all have ended. Returns their results. After a stop, the leader still learns what
   * was done.
   */
  async assign(assignments: readonly Assignment[], signal: AbortSignal): Promise<string> {
    this.#check(assignments);
    this.#board.add(
      assignments.map(({ id: taskId, title, assignee, dependsOn }) => ({
        taskId,
        title,
        assignee,
        dependsOn: [...dependsOn],
      })),
    );
    for (const assignment of assignments) this.#outcomes.set(assignment.id, this.#perform(assignment, signal));
    const reports = await Promise.all(
      assignments.map(async ({ id, title, assignee }) => {
        const outcome = (await this.#outcomes.get(id)) ?? { failure: "lost" };
        const [state, text] = "text" in outcome ? ["done", outcome.text] : ["failed", outcome.failure];
        return `## ${id}: ${title} (${assignee}, ${state})\n${text}`;
      }),
    );
    return reports.join("\n\n");
  }

  /** Sends a message to a member, or to all if `to` is undefined. */
  say(from: string, to: string | undefined, content: string): void {
    const id = randomUUID();
    const kind = to === undefined ? "broadcast" : "p2p";
    this.#reply.add({
      type: "team_message",
      message: { id, messageId: id, memberName: from, kind, content, from, ...(to !== undefined && { to }) },
    });
    for (const [name, member] of this.#members) {
      if (name !== from && (to === undefined || to === name))
        member.hear(`${from} says to ${to ? "you" : "all"}: ${content}`);
    }
  }

  /**
   * Passes a message of the person on to the members. The leader only gets it after their answers, which would be too
   * late for their present work.
   */
  hearPerson(text: string): void {
    for (const member of this.#members.values()) {
      if (member.isWorking) member.hear(`The person has added this. Heed it where it is about your task:\n${text}`);
    }
  }

  #check(assignments: readonly Assignment[]): void {
    const known = new Set<string>();
    for (const { id, dependsOn } of assignments) {
      if (this.#board.has(id) || known.has(id))
        throw new Error(`There is a task ${id} already. Give each an id of its own.`);
      const missing = dependsOn.find((other) => !known.has(other) && !this.#board.has(other));
      if (missing !== undefined) throw new Error(`Task ${id} waits for ${missing}, which must stand before it.`);
      known.add(id);
    }
  }

  async #perform({ id, assignee, title, instructions, dependsOn }: Assignment, signal: AbortSignal): Promise<Outcome> {
    const before = await Promise.all(
      dependsOn.map(async (other) => ({ other, outcome: await this.#outcomes.get(other) })),
    );
    const broken = before.find(({ outcome }) => !outcome || "failure" in outcome);
    if (broken || signal.aborted) {
      const failure = broken ? `Task ${broken.other}, for which it waited, has failed.` : STOPPED;
      this.#board.end(id, "cancelled", failure);
      return { failure };
    }
    const results = before.map(
      ({ other, outcome }) => `Result of task ${other}:\n${outcome && "text" in outcome ? outcome.text : ""}`,
    );
    try {
      const member = this.#members.get(assignee);
      if (!member) throw new Error(`Nobody in the team is called ${assignee}`);
      const text = await member.work(
        id,
        [...results, `Your task: ${title}\n${instructions}`].join("\n\n"),
        signal,
        () => this.#board.begin(id),
      );
      this.#board.end(id, "completed");
      return { text };
    } catch (error) {
      if (signal.aborted) {
        this.#board.end(id, "cancelled", STOPPED);
        return { failure: STOPPED };
      }
      const failure = errorMessage(error);
      this.#board.end(id, "failed", `${explainFailure(failure).error_msg}\n${failure}`);
      return { failure };
    }
  }
}
