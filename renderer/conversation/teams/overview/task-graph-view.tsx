/** Shows a run's tasks as a graph. It is loaded when it is first needed. */
import { type PointerEvent, useEffect, useId, useMemo, useRef, useState } from "react";
import type { PanoramaTask, TeamTaskStatus } from "../../../../shared/conversation/index.ts";
import { clamp, maxOf } from "../../../../shared/index.ts";
import { followPointer, IconButton } from "../../../ui-kit/index.ts";
import type { TeamRun } from "../team-run.ts";
import { t } from "../texts.ts";
import styles from "./overview.module.css";
import { TaskFace } from "./task-face.tsx";
import {
  buildDependencyEdges,
  chooseLayoutDirection,
  type Direction,
  layoutTaskGraph,
  MARGIN,
  type PlacedTask,
  TASK_SIZE,
} from "./task-graph.ts";

interface TaskGraphProps {
  readonly run: TeamRun;
  readonly chosenId: string | undefined;
  readonly onChoose: (taskId: string) => void;
}

const SCALES = { min: 0.3, max: 1.5, step: 1.2 };
/** The height that is reserved for the buttons at the bottom. */
const FOOT_PX = 40;

/** The style of an edge, by the status of the task at its end. */
const EDGE_LOOKS: Record<TeamTaskStatus, string | undefined> = {
  pending: styles.waitingEdge,
  planning: styles.waitingEdge,
  blocked: styles.waitingEdge,
  in_progress: styles.flowingEdge,
  in_review: styles.flowingEdge,
  completed: styles.completedEdge,
  failed: styles.failedEdge,
  cancelled: styles.cancelledEdge,
};

/** The scale of the graph. Until the person chooses one, the whole graph is visible. */
function useScale(width: number, height: number) {
  const frame = useRef<HTMLDivElement>(null);
  const [room, setRoom] = useState({ width: 0, height: 0 });
  const [chosen, choose] = useState<number>();
  useEffect(() => {
    const element = frame.current;
    if (!element) return;
    const observer = new ResizeObserver(() => setRoom({ width: element.clientWidth, height: element.clientHeight }));
    observer.observe(element);
    return () => observer.disconnect();
  }, []);
  const fitting = clamp(Math.min(room.width / width, (room.height - FOOT_PX) / height), SCALES.min, 1);
  const scale = chosen ?? fitting;
  const zoomBy = (factor: number) => choose(clamp(scale * factor, SCALES.min, SCALES.max));
  return { frame, scale, zoomBy, fit: () => choose(undefined) };
}

/** Scrolls the graph while the person drags its background. */
function drag(press: PointerEvent<HTMLElement>): void {
  if (press.button !== 0 || (press.target as Element).closest("button")) return;
  const frame = press.currentTarget;
  followPointer(press, ({ movementX, movementY }) => frame.scrollBy(-movementX, -movementY));
}

function edgePath(from: PlacedTask, to: PlacedTask, direction: Direction): string {
  const { width, height } = TASK_SIZE;
  if (direction === "LR") {
    const [x, y, endX, endY] = [from.x + width, from.y + height / 2, to.x, to.y + height / 2];
    const middle = (x + endX) / 2;
    return `M${x} ${y}C${middle} ${y} ${middle} ${endY} ${endX} ${endY}`;
  }
  const [x, y, endX, endY] = [from.x + width / 2, from.y + height, to.x + width / 2, to.y];
  const middle = (y + endY) / 2;
  return `M${x} ${y}C${x} ${middle} ${endX} ${middle} ${endX} ${endY}`;
}

export function TaskGraph({ run, chosenId, onChoose }: TaskGraphProps) {
  const arrow = useId();
  const { tasks } = run;
  const shape = JSON.stringify(tasks.map(({ taskId, dependsOn }) => ({ taskId, dependsOn })));
  const { dependencies, direction, places, width, height } = useMemo(() => {
    const shaped: Pick<PanoramaTask, "taskId" | "dependsOn">[] = JSON.parse(shape);
    const dependencies = buildDependencyEdges(shaped);
    const direction = chooseLayoutDirection(shaped, dependencies);
    const places = layoutTaskGraph(shaped, dependencies, direction);
    const width =
      maxOf(
        places.map(({ x }) => x),
        0,
      ) +
      TASK_SIZE.width +
      MARGIN;
    const height =
      maxOf(
        places.map(({ y }) => y),
        0,
      ) +
      TASK_SIZE.height +
      MARGIN;
    return { dependencies, direction, places, width, height };
  }, [shape]);
  const { frame, scale, zoomBy, fit } = useScale(width, height);
  const placeOf = (id: string) => places.find(({ taskId }) => taskId === id);
  const taskOf = (id: string) => tasks.find(({ taskId }) => taskId === id);
  return (
    <section aria-label={t.tasks()} className={styles.graph}>
      <div ref={frame} className={styles.ground} onPointerDown={drag}>
        <div className={styles.sheet} style={{ width, height, zoom: scale }}>
          <svg aria-hidden="true" width={width} height={height}>
            <marker id={arrow} viewBox="0 0 8 8" refX="7" refY="4" markerWidth="6" markerHeight="6" orient="auto">
              <path d="M0 0 8 4 0 8z" fill="context-stroke" stroke="none" />
            </marker>
            {dependencies.map(({ source, target }) => {
              const [from, to] = [placeOf(source), placeOf(target)];
              return (
                from &&
                to && (
                  <path
                    key={JSON.stringify([source, target])}
                    className={EDGE_LOOKS[taskOf(target)?.status ?? "pending"]}
                    d={edgePath(from, to, direction)}
                    markerEnd={`url(#${arrow})`}
                  />
                )
              );
            })}
          </svg>
          {places.map(({ taskId, x, y }) => {
            const task = taskOf(taskId);
            return (
              task && (
                <div key={taskId} className={styles.place} style={{ left: x, top: y }}>
                  <TaskFace run={run} task={task} isChosen={taskId === chosenId} onChoose={onChoose} />
                </div>
              )
            );
          })}
        </div>
      </div>
      <div className={styles.zoom}>
        <IconButton icon="zoomOut" size="sm" label={t.zoomOut()} onClick={() => zoomBy(1 / SCALES.step)} />
        <IconButton icon="zoomIn" size="sm" label={t.zoomIn()} onClick={() => zoomBy(SCALES.step)} />
        <IconButton icon="fit" size="sm" label={t.fit()} onClick={fit} />
      </div>
    </section>
  );
}
