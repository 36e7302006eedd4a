/** The pet at the bottom of its window and, above it, what it has to tell. */
import {
  lazy,
  type PointerEvent,
  Suspense,
  useCallback,
  useEffect,
  useLayoutEffect,
  useReducer,
  useRef,
  useState,
} from "react";
import { type Command, ContextMenu, type IconName } from "../renderer/ui-kit/index.ts";
import type { PetStateMessage } from "../shared/desktop/index.ts";
import { bridge } from "./bridge.ts";
import { Creature } from "./creature.tsx";
import { type Mood, type MoodEvent, newMood, nextChangeOf, react } from "./mood.ts";
import styles from "./pet.module.css";
import { Results } from "./results.tsx";
import { t } from "./texts.ts";

const prefersStillness = () => matchMedia("(prefers-reduced-motion: reduce)").matches;

/**
 * This clock matches that of timers. If the computer's clock was set back, a change would be too early and get lost.
 */
const now = () => performance.now();

/** This module includes a large part of the conversation page, and is only loaded when it is needed. */
const Request = lazy(() => import("./request.tsx"));

const UNKNOWN: PetStateMessage = {
  height: 0,
  mode: "idle",
  taskActive: false,
  progress: null,
  dragging: false,
  waitingThreadId: null,
  tasks: [],
  interaction: null,
};

const menuItem = (action: "open" | "hide" | "disable", label: () => string, icon: IconName): Command<unknown> => ({
  id: `pet.${action}`,
  label,
  icon,
  run: () => bridge.tell({ kind: "menu", action }),
});
const MENU = [
  menuItem("open", t.open, "window"),
  "separator",
  menuItem("hide", t.hide, "eyeOff"),
  menuItem("disable", t.disable, "none"),
] as const;

export function PetPage() {
  const [state, setState] = useState<PetStateMessage>();
  const [mood, tell] = useMood();
  const { height, mode, taskActive, progress, dragging, waitingThreadId, tasks, interaction } = state ?? UNKNOWN;
  const isKnown = state !== undefined;

  useEffect(() => {
    bridge.onState(setState);
    bridge.tell({ kind: "ready" });
  }, []);
  useEffect(() => {
    if (isKnown) tell({ kind: "mode", mode });
  }, [isKnown, mode, tell]);
  useEffect(() => tell({ kind: "task", isActive: taskActive }), [taskActive, tell]);
  useEffect(() => tell({ kind: "drag", isActive: dragging }), [dragging, tell]);
  const hasIntroduced = mode === "intro" && mood.activity !== "intro" && mood.activity !== "loading";
  useEffect(() => {
    if (hasIntroduced) bridge.tell({ kind: "intro-completed" });
  }, [hasIntroduced]);

  const isWorking = taskActive && mood.activity !== "intro";
  const work = progress ? t.progress({ done: progress.completedCount, total: progress.totalCount }) : t.working();
  return (
    <main className={styles.page}>
      <Announcement>
        {interaction ? (
          <Suspense>
            <Request key={interaction.interaction.requestId} item={interaction} />
          </Suspense>
        ) : (
          tasks.length > 0 && <Results tasks={tasks} />
        )}
      </Announcement>
      <ContextMenu
        items={MENU}
        className={styles.scene}
        style={{ height }}
        onContextMenu={() => tell({ kind: "attention" })}
      >
        <div className={styles.pet} data-dragging={dragging} {...dragHandlers(() => tell({ kind: "attention" }))}>
          <Creature activity={dragging ? "held" : mood.activity} isAsking={waitingThreadId !== null} />
        </div>
        <p role="status" className={styles.words}>
          {waitingThreadId === null && isWorking && work}
          {waitingThreadId !== null &&
            (interaction ? (
              t.waiting()
            ) : (
              <button
                type="button"
                data-link
                onClick={() => bridge.tell({ kind: "open-thread", threadId: waitingThreadId })}
              >
                {t.waiting()}
              </button>
            ))}
        </p>
      </ContextMenu>
    </main>
  );
}

/** The window is moved by the main process; where the pointer is on the screen is all that it needs. */
function dragHandlers(onTouched: () => void) {
  const say = (phase: "start" | "move" | "end") => (event: PointerEvent) =>
    bridge.tell({ kind: "drag", phase, x: event.screenX, y: event.screenY });
  return {
    onPointerDown(event: PointerEvent) {
      if (event.button !== 0) return;
      onTouched();
      event.currentTarget.setPointerCapture(event.pointerId);
      say("start")(event);
    },
    onPointerMove: (event: PointerEvent) =>
      event.currentTarget.hasPointerCapture(event.pointerId) && say("move")(event),
    onLostPointerCapture: say("end"),
  };
}

/** Asks for as much room above the pet as its content takes. */
function Announcement({ children }: { readonly children: React.ReactNode }) {
  const content = useRef<HTMLDivElement>(null);
  useLayoutEffect(() => {
    const element = content.current;
    if (!element) return;
    const report = () => {
      const height = Math.ceil(element.getBoundingClientRect().height);
      bridge.tell({ kind: "resize", width: height > 0 ? element.offsetWidth : 0, height });
    };
    const resized = new ResizeObserver(report);
    resized.observe(element);
    return () => resized.disconnect();
  }, []);
  return (
    <div className={styles.messages}>
      <div ref={content} className={styles.content}>
        {children}
      </div>
    </div>
  );
}

/** The pet's present mood, which goes on by itself, and a way to tell it what happens. */
function useMood(): readonly [Mood, (event: MoodEvent) => void] {
  const [mood, dispatch] = useReducer(
    (before: Mood, { event, at }: { event: MoodEvent; at: number }) => react(before, event, at),
    undefined,
    () => newMood(now(), prefersStillness()),
  );
  const tell = useCallback((event: MoodEvent) => dispatch({ event, at: now() }), []);
  useEffect(() => {
    const change = nextChangeOf(mood);
    if (change === undefined) return;
    const timer = setTimeout(() => tell({ kind: "time" }), Math.max(0, change - now()) + 1);
    return () => clearTimeout(timer);
  }, [mood, tell]);
  return [mood, tell];
}
