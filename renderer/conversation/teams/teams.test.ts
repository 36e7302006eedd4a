import { expect, test } from "vitest";
import {
  type AgentEventBody,
  applyAgentEvent,
  type ChatMessage,
  type MemberEvent,
  type PanoramaTask,
  type TeamProfile,
  withoutTeamMessage,
} from "../../../shared/conversation/index.ts";
import { groupChatOf, messageOfWork, visibleMembers, worksOf } from "./display-messages.ts";
import { fittingNames } from "./name-fitting.ts";
import { shareStructure } from "./share-structure.ts";
import { type TeamRun, teamRunsOf } from "./team-run.ts";

const profileOf = (memberName: string) => ({
  memberName,
  expertId: memberName,
  displayName: memberName,
  avatar: "",
  personality: "",
  isLeader: memberName === "组长",
});
const teamProfile: TeamProfile = { teamId: "t", teamName: "报告团", members: ["组长", "甲", "乙"].map(profileOf) };

const says = (memberName: string, id: string, event: Partial<MemberEvent>): AgentEventBody => ({
  type: "team_event",
  event: { id, memberName, kind: "text", taskId: id[0], displayMessageId: `shown-${id[0]}`, ...event },
});
const tells = (from: string, content: string): AgentEventBody => ({
  type: "team_message",
  message: { id: content, messageId: content, memberName: from, kind: "broadcast", content },
});
const board = (...tasks: (Partial<PanoramaTask> & Pick<PanoramaTask, "taskId">)[]): AgentEventBody => ({
  type: "team_panorama",
  snapshot: {
    threadId: "t",
    runId: "run",
    cards: [],
    edges: [],
    tasks: tasks.map((task) => ({
      title: `任务${task.taskId}`,
      status: "in_progress",
      failed: false,
      dependsOn: [],
      events: [],
      ...task,
    })),
  },
});

function replyTo(bodies: readonly AgentEventBody[], before?: ChatMessage): ChatMessage {
  const head = { threadId: "t", agentId: "team", invocationId: "run", messageId: "reply" };
  const first = before?.extra?.stream?.seq ?? 0;
  const reply = bodies.reduce(
    (message, body, at) => applyAgentEvent(message, { ...head, seq: first + at + 1, timestamp: first + at, ...body }),
    before,
  );
  if (!reply) throw new Error("There was no event");
  return reply;
}

const QUESTION: ChatMessage = { id: "q", type: "user", content: "@报告团 写一份\n报告", timestamp: 0 };
const runOf = (reply: ChatMessage) => teamRunsOf([QUESTION, reply]).run as TeamRun;

const BEGUN: AgentEventBody[] = [
  { type: "team_ready", teamProfile },
  board({ taskId: "a", assignee: "甲" }, { taskId: "b", assignee: "乙" }),
  { type: "team_member", memberName: "甲", status: "working" },
  says("甲", "a1", { kind: "thinking", content: "想" }),
  says("甲", "a2", { kind: "tool_call", toolName: "read_file", toolCallId: "c", content: "{}" }),
  says("乙", "b1", { content: "两家" }),
  says("甲", "a3", { kind: "tool_result", toolName: "read_file", toolCallId: "c", content: "三百亿" }),
  tells("乙", "对手有两家"),
  says("甲", "a4", { content: "三百" }),
  says("甲", "a4", { content: "亿" }),
];

test("what a member did for a task reads like any agent's reply", () => {
  const run = runOf(replyTo([...BEGUN, says("甲", "a5", { content: "收到" }), says("甲", "a6", { kind: "final" })]));
  expect(run.prompt).toBe("写一份 报告");
  expect(visibleMembers(run).map(({ profile }) => profile.displayName)).toEqual(["甲", "乙"]);
  const [first, second] = visibleMembers(run).map((member) => worksOf(member, run.tasks));
  expect(first?.map(messageOfWork)).toMatchObject([
    {
      id: "shown-a",
      content: "三百亿\n\n收到",
      thinking: "想",
      isStreaming: false,
      toolEvents: [{ type: "tool_use" }, { type: "tool_result", detail: "三百亿" }],
    },
  ]);
  expect(second?.map(messageOfWork)).toMatchObject([{ id: "shown-b", content: "两家", isStreaming: true }]);
  expect(groupChatOf(run).map(({ speaker, message }) => [speaker.displayName, message.content])).toEqual([
    ["乙", "对手有两家"],
  ]);
});

test("unchanged parts of a run keep their objects", () => {
  const reply = replyTo(BEGUN);
  const before = teamRunsOf([QUESTION, reply]);
  // The backend's stored copy is equal, but consists of other objects.
  expect(shareStructure(before, teamRunsOf([QUESTION, structuredClone(reply)]))).toBe(before);
  const tasks = board({ taskId: "a", assignee: "甲", status: "completed" }, { taskId: "b", assignee: "乙" });
  const later = shareStructure(
    before,
    teamRunsOf([QUESTION, replyTo([says("甲", "a6", { content: "吗" }), tasks], reply)]),
  );
  const [one, other] = [before.run, later.run];
  expect(other?.members.map((member, at) => member === one?.members[at])).toEqual([true, false, true]);
  expect(other?.members[1]?.executionEvents[0]).toBe(one?.members[1]?.executionEvents[0]);
  expect(other?.tasks.map((task, at) => task === one?.tasks[at])).toEqual([false, true]);
});

test.each([
  ["stopped", [{ type: "done", outcome: "stopped" }], undefined],
  ["given up by the page", [], { isStreaming: false }],
] as const)("in a team's run that was %s, no member is shown as working", (_, events, change) => {
  const run = runOf({ ...replyTo([...BEGUN, ...events]), ...change });
  expect(run.status).toBe("interrupted");
  expect(run.members.map(({ status }) => status)).not.toContain("working");
  expect(run.tasks.map(({ status }) => status)).toEqual(["cancelled", "cancelled"]);
  const works = run.members.flatMap((member) => worksOf(member, run.tasks)).map(messageOfWork);
  expect(works.map((message) => message?.extra?.stream?.userStopped)).toEqual([true, true]);
});

test("a failure is shown at its task", () => {
  const failed = { taskId: "b", assignee: "乙", status: "failed", failed: true, errorMessage: "没有这个模型" } as const;
  for (const events of [BEGUN, BEGUN.slice(0, 2)]) {
    const run = runOf(replyTo([...events, board(failed)]));
    const works = visibleMembers(run)
      .flatMap((member) => worksOf(member, run.tasks))
      .map(messageOfWork);
    expect(works.at(-1)).toMatchObject({ variant: "error", extra: { errorFallback: { rawError: "没有这个模型" } } });
  }
});

test("deleted messages aren't shown, and their author only if there are others", () => {
  const reply = ["shown-b", "对手有两家"].reduce(withoutTeamMessage, replyTo(BEGUN));
  const run = runOf(reply);
  expect(visibleMembers(run).map(({ profile }) => profile.displayName)).toEqual(["甲"]);
  expect(groupChatOf(run)).toEqual([]);
});

test.each([
  [200, -1, [true, true, true]],
  [110, -1, [true, true, false]],
  [110, 2, [true, false, true]],
  [30, 2, [false, false, false]],
])("in %d px, with the member %d selected, the names that fit are: %j", (room, picked, fits) =>
  expect(fittingNames(room, [40, 60, 50], picked)).toEqual(fits),
);
