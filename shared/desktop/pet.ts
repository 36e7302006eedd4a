/**
 * The records that are exchanged with the desktop pet. Each is rebuilt from its known fields, with texts of limited
 * length. Records that lack a required field are dropped.
 */
import { z } from "zod";
import { ifValid } from "./records.ts";

const bounded = (limit: number) => z.string().min(1).transform(cutTo(limit));

function cutTo(limit: number): (text: string) => string {
  return (text) => text.slice(0, limit);
}

/** The valid items among the first `most`. */
function validOf<Item extends z.ZodType>(item: Item, most = Number.POSITIVE_INFINITY) {
  return z.array(z.unknown()).transform((entries): z.output<Item>[] =>
    entries.slice(0, most).flatMap((entry) => {
      const read = item.safeParse(entry);
      return read.success ? [read.data] : [];
    }),
  );
}

export const PET_FILE_KINDS = [
  "ppt",
  "markdown",
  "docx",
  "xlsx",
  "pdf",
  "txt",
  "html",
  "image",
  "audio",
  "code",
  "other",
] as const;

const threadIdSchema = z.string().min(1).max(128);

const desktopPetFileSchema = z.object({
  name: z.string().transform(cutTo(260)),
  path: z.string().min(1).max(2048),
  kind: z.enum(PET_FILE_KINDS),
  sizeBytes: ifValid(z.int().nonnegative()),
});
export type DesktopPetFile = z.output<typeof desktopPetFileSchema>;

const taskItemSchema = z.object({
  threadId: threadIdSchema,
  title: z.string().transform(cutTo(200)),
  status: z.enum(["completed", "error"]),
  files: ifValid(validOf(desktopPetFileSchema, 20).transform((files) => (files.length > 0 ? files : undefined))),
});
/** A thread whose last turn has ended. */
export type DesktopPetTaskItem = z.output<typeof taskItemSchema>;

/** If there are several items of one thread, only the first is kept. */
export const desktopPetTaskItemsSchema = validOf(taskItemSchema).transform((items) =>
  items.filter(({ threadId }, place) => items.findIndex((item) => item.threadId === threadId) === place),
);

const asked = {
  requestId: bounded(240),
  threadId: bounded(128),
  createdAt: z.number().catch(() => Date.now()),
  /** The name of the agent that asks. */
  agent: bounded(240),
};

const questionSchema = z.object({
  header: bounded(500).catch(""),
  question: bounded(8000),
  options: validOf(
    z.object({ label: bounded(500), description: ifValid(bounded(2000)), disabled: ifValid(z.literal(true)) }),
    50,
  ),
  multi_select: ifValid(z.literal(true)),
});

const interactionSchema = z.discriminatedUnion("kind", [
  z.object({
    kind: z.literal("authorization"),
    ...asked,
    action: bounded(2000),
    reason: bounded(8000),
    /** The path that the question is about. Without it, nobody should allow a change. */
    context: ifValid(bounded(2000)),
  }),
  z.object({
    kind: z.literal("ask-user-question"),
    ...asked,
    questions: validOf(questionSchema, 20).refine((questions) => questions.length > 0),
    /**
     * The time at which the question is skipped, by this computer's clock. Missing once the person has begun to answer.
     */
    skippedAt: ifValid(z.number()),
  }),
  /**
   * A question about an outline or a text, which doesn't fit into the pet's card. It is answered in the conversation.
   */
  z.object({ kind: z.literal("elsewhere"), ...asked, question: bounded(8000) }),
]);
export type DesktopPetInteraction = z.output<typeof interactionSchema>;

export const desktopPetInteractionItemSchema = z.object({ title: bounded(200), interaction: interactionSchema });
export type DesktopPetInteractionItem = z.output<typeof desktopPetInteractionItemSchema>;

const act = { actionId: bounded(240), requestId: bounded(240) };

export const desktopPetInteractionActionSchema = z.discriminatedUnion("type", [
  z.object({ type: z.literal("interaction-started"), ...act }),
  z.object({
    type: z.literal("authorization"),
    ...act,
    granted: z.boolean(),
    scope: z.enum(["once", "thread", "global"]),
  }),
  z.object({
    type: z.literal("ask-user-question"),
    ...act,
    answers: z
      .array(
        z.object({
          question: bounded(8000),
          selected_options: z
            .array(z.unknown())
            .max(50)
            .pipe(validOf(bounded(500))),
          /** An answer as long as the card allows. */
          custom_input: ifValid(z.string().transform(cutTo(20_000))),
        }),
      )
      .max(20),
  }),
]);
export type DesktopPetInteractionAction = z.output<typeof desktopPetInteractionActionSchema>;

export const desktopPetActionResultSchema = z.object({
  actionId: bounded(240),
  status: z.enum(["success", "already-resolved", "error"]),
  message: ifValid(bounded(500)),
});
export type DesktopPetActionResult = z.output<typeof desktopPetActionResultSchema>;

/** The progress of the running turn with its plan. */
export const petProgressSchema = z.object({
  threadId: z.string(),
  completedCount: z.int().min(0),
  totalCount: z.int().min(0),
});
export type DesktopPetProgress = z.output<typeof petProgressSchema>;

/** Everything that the pet's page shows. The whole record is sent with every change. */
export interface PetStateMessage {
  /** The height of the window's part for the pet itself. */
  readonly height: number;
  readonly mode: "intro" | "idle";
  readonly taskActive: boolean;
  readonly progress: DesktopPetProgress | null;
  readonly dragging: boolean;
  /** The thread in which an agent waits for the person. */
  readonly waitingThreadId: string | null;
  /** These two are empty while the main window is visible, since the person sees the conversation itself. */
  readonly tasks: readonly DesktopPetTaskItem[];
  readonly interaction: DesktopPetInteractionItem | null;
}

const size = z.number().min(0).max(4000);

/** Messages of the pet's page to the main process. */
export const petNoticeSchema = z.discriminatedUnion("kind", [
  /** The page has subscribed, and needs the first state. */
  z.object({ kind: z.literal("ready") }),
  z.object({ kind: z.literal("intro-completed") }),
  /** The position of the pointer on the screen. */
  z.object({ kind: z.literal("drag"), phase: z.enum(["start", "move", "end"]), x: z.number(), y: z.number() }),
  z.object({ kind: z.literal("menu"), action: z.enum(["open", "hide", "disable"]) }),
  /** The size of the area above the pet. Both values are 0 if none is needed. */
  z.object({ kind: z.literal("resize"), width: size, height: size }),
  z.object({ kind: z.literal("dismiss-tasks") }),
  z.object({ kind: z.literal("clear-tasks") }),
  z.object({ kind: z.literal("open-thread"), threadId: threadIdSchema }),
  z.object({ kind: z.literal("open-file"), threadId: threadIdSchema, index: z.int().min(0) }),
  z.object({ kind: z.literal("dismiss-interaction"), requestId: z.string() }),
]);
export type PetNotice = z.output<typeof petNoticeSchema>;

export const PET_CHANNELS = { state: "pet:state", notice: "pet:notice", action: "pet:action" };

/** The global variable `desktopPet` of the pet's page. */
export interface DesktopPetBridge {
  onState(listener: (state: PetStateMessage) => void): void;
  tell(notice: PetNotice): void;
  /** Resolves when the conversation has processed the action. */
  act(action: DesktopPetInteractionAction): Promise<DesktopPetActionResult>;
}
