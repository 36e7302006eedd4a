import { describe, expect, it, test } from "vitest";
import { DESKTOP_REQUESTS, desktopPetInteractionActionSchema } from "./index.ts";

const tasks = (items: unknown) => DESKTOP_REQUESTS["pet.publishTaskPopup"].payload.parse(items);
const interaction = (item: unknown) => DESKTOP_REQUESTS["pet.publishInteraction"].payload.parse(item);
const task = { threadId: "t", title: "周报", status: "completed" };
const file = (name: string) => ({ name, path: `/out/${name}`, kind: "pdf" });

describe("results for the pet", () => {
  it("keep valid records, one for each thread, with only the known fields", () => {
    const items = [
      { ...task, threadId: "x".repeat(129) },
      { ...task, title: "一".repeat(300), secret: 1 },
      { ...task, title: "again" },
      { ...task, threadId: "u", status: "running" },
      "no record",
      { ...task, threadId: "v", status: "error", files: [{ name: "no path", kind: "pdf" }] },
    ];
    expect(tasks(items)).toEqual([
      { ...task, title: "一".repeat(200) },
      { ...task, threadId: "v", status: "error" },
    ]);
  });

  it("ignore files after the twentieth", () => {
    const files = [{ ...file("bad"), kind: "exe" }, ...Array.from({ length: 24 }, (_, at) => file(String(at)))];
    expect(tasks([{ ...task, files }])[0]?.files?.map(({ name }) => name)).toEqual(
      Array.from({ length: 19 }, (_, at) => String(at)),
    );
  });
});

test("a record of questions drops unsupported ones, and an empty one removes the previous record", () => {
  const asked = { requestId: "r", threadId: "y".repeat(129), createdAt: 5, agent: "助理", kind: "ask-user-question" };
  const questions = [
    { question: "", options: [] },
    { question: "给谁看？", options: [{ label: "管理层", disabled: "yes" }, { description: "no label" }] },
  ];
  expect(interaction({ title: "周报", interaction: { ...asked, questions } })).toEqual({
    title: "周报",
    interaction: {
      ...asked,
      threadId: "y".repeat(128),
      questions: [{ header: "", question: "给谁看？", options: [{ label: "管理层" }] }],
    },
  });
  expect(interaction({ title: "周报", interaction: { ...asked, questions: [] } })).toBeNull();
});

test.each([
  [{ type: "authorization", granted: "yes", scope: "once" }, false],
  [{ type: "authorization", granted: true, scope: "ever" }, false],
  [{ type: "authorization", granted: true, scope: "thread" }, true],
  [{ type: "ask-user-question", answers: [] }, true],
  [{ type: "ask-user-question", answers: Array(21).fill({ question: "q", selected_options: [] }) }, false],
  [{ type: "ask-user-question", answers: [{ question: "q", selected_options: Array(51).fill("a") }] }, false],
])("the answer %j counts: %s", (action, counts) => {
  const read = desktopPetInteractionActionSchema.safeParse({ actionId: "a", requestId: "r", ...action });
  expect(read.success).toBe(counts);
});
