/** The picture of a run's tasks. It is loaded when it is first needed. */
import "@xyflow/react/dist/base.css";
import {
  type Edge,
  Handle,
  MarkerType,
  type Node,
  type NodeProps,
  Panel,
  Position,
  ReactFlow,
  ReactFlowProvider,
  useReactFlow,
} from "@xyflow/react";
import { memo, useEffect, useMemo, useRef } from "react";
import type { PanoramaTask, TeamTaskStatus } from "../../../../shared/conversation/index.ts";
import { classNames, IconButton } from "../../../ui-kit/index.ts";
import type { TeamRun } from "../team-run.ts";
import { t } from "../texts.ts";
import styles from "./overview.module.css";
import { TaskFace } from "./task-face.tsx";
import {
  buildDependencyEdges,
  chooseLayoutDirection,
  type Direction,
  layoutTaskGraph,
  type PlacedTask,
  TASK_SIZE,
} from "./task-graph.ts";

interface TaskGraphProps {
  readonly run: TeamRun;
  readonly chosenId: string | undefined;
  readonly onChoose: (taskId: string) => void;
}

type TaskNode = Node<Pick<TaskGraphProps, "run" | "onChoose"> & { task: PanoramaTask; isChosen: boolean }, "task">;

const PORTS: Record<Direction, { readonly target: Position; readonly source: Position }> = {
  TB: { target: Position.Top, source: Position.Bottom },
  LR: { target: Position.Left, source: Position.Right },
};

const PORT_PLACES = {
  [Position.Top]: { x: TASK_SIZE.width / 2, y: 0 },
  [Position.Bottom]: { x: TASK_SIZE.width / 2, y: TASK_SIZE.height },
  [Position.Left]: { x: 0, y: TASK_SIZE.height / 2 },
  [Position.Right]: { x: TASK_SIZE.width, y: TASK_SIZE.height / 2 },
};

/** The buttons below have their place. */
const FIT = { padding: { x: "24px", top: "24px", bottom: "56px" }, maxZoom: 1 } as const;
const ARROW_PX = 12;

/** An edge looks as the task does that waits at its end. */
const EDGE_LOOKS: Record<TeamTaskStatus, readonly [className: string | undefined, arrow: string]> = {
  pending: [styles.waitingEdge, "var(--ui-line-strong)"],
  planning: [styles.waitingEdge, "var(--ui-line-strong)"],
  blocked: [styles.waitingEdge, "var(--ui-line-strong)"],
  in_progress: [styles.flowingEdge, "var(--ui-accent)"],
  in_review: [styles.flowingEdge, "var(--ui-accent)"],
  completed: [styles.completedEdge, "var(--ui-accent)"],
  failed: [styles.failedEdge, "var(--ui-danger)"],
  cancelled: [styles.cancelledEdge, "var(--ui-line-strong)"],
};

const TaskNodeView = memo(function TaskNodeView({ data, targetPosition, sourcePosition }: NodeProps<TaskNode>) {
  return (
    <>
      {targetPosition && <Handle type="target" position={targetPosition} className={styles.port} />}
      <TaskFace {...data} />
      {sourcePosition && <Handle type="source" position={sourcePosition} className={styles.port} />}
    </>
  );
});

const NODE_TYPES = { task: TaskNodeView };

/** All of it is in sight until the person moves it. */
function useKeptInSight(places: readonly PlacedTask[]) {
  const frame = useRef<HTMLDivElement>(null);
  const isMoved = useRef(false);
  const flow = useReactFlow();
  useEffect(() => {
    if (!frame.current || places.length === 0) return;
    // It calls at once, too.
    const observer = new ResizeObserver(() => void (isMoved.current || flow.fitView(FIT)));
    observer.observe(frame.current);
    return () => observer.disconnect();
  }, [flow, places]);
  function fit() {
    isMoved.current = false;
    void flow.fitView({ ...FIT, duration: 200 });
  }
  return { frame, isMoved, flow, fit };
}

function Graph({ run, chosenId, onChoose }: TaskGraphProps) {
  const { tasks } = run;
  const shape = JSON.stringify(tasks.map(({ taskId, dependsOn }) => ({ taskId, dependsOn })));
  const layout = useMemo(() => {
    const shaped: Pick<PanoramaTask, "taskId" | "dependsOn">[] = JSON.parse(shape);
    const dependencies = buildDependencyEdges(shaped);
    const direction = chooseLayoutDirection(shaped, dependencies);
    return { dependencies, ports: PORTS[direction], places: layoutTaskGraph(shaped, dependencies, direction) };
  }, [shape]);
  const { ports } = layout;
  const nodes = layout.places.flatMap(({ taskId, x, y }): TaskNode[] => {
    const task = tasks.find((one) => one.taskId === taskId);
    if (!task) return [];
    return [
      {
        id: taskId,
        type: "task",
        position: { x, y },
        ...TASK_SIZE,
        measured: TASK_SIZE,
        targetPosition: ports.target,
        sourcePosition: ports.source,
        handles: (["target", "source"] as const).map((type) => ({
          type,
          position: ports[type],
          ...PORT_PLACES[ports[type]],
        })),
        data: { run, task, onChoose, isChosen: taskId === chosenId },
      },
    ];
  });
  const edges = layout.dependencies.map(({ source, target }): Edge => {
    const [className, color] = EDGE_LOOKS[tasks.find(({ taskId }) => taskId === target)?.status ?? "pending"];
    return {
      id: JSON.stringify([source, target]),
      source,
      target,
      className: classNames(styles.edge, className),
      markerEnd: { type: MarkerType.ArrowClosed, color, width: ARROW_PX, height: ARROW_PX },
    };
  });
  const { frame, isMoved, flow, fit } = useKeptInSight(layout.places);
  return (
    <div ref={frame} className={styles.graph}>
      <ReactFlow
        aria-label={t.tasks()}
        nodes={nodes}
        edges={edges}
        nodeTypes={NODE_TYPES}
        fitView
        fitViewOptions={FIT}
        minZoom={0.3}
        maxZoom={1.5}
        panOnScroll
        nodesDraggable={false}
        nodesConnectable={false}
        nodesFocusable={false}
        edgesFocusable={false}
        elementsSelectable={false}
        disableKeyboardA11y
        onMoveStart={(event) => {
          if (event) isMoved.current = true;
        }}
      >
        <Panel position="bottom-left" className={styles.zoom}>
          <IconButton icon="zoomOut" size="sm" label={t.zoomOut()} onClick={() => flow.zoomOut({ duration: 150 })} />
          <IconButton icon="zoomIn" size="sm" label={t.zoomIn()} onClick={() => flow.zoomIn({ duration: 150 })} />
          <IconButton icon="fit" size="sm" label={t.fit()} onClick={fit} />
        </Panel>
      </ReactFlow>
    </div>
  );
}

export function TaskGraph(props: TaskGraphProps) {
  return (
    <ReactFlowProvider>
      <Graph {...props} />
    </ReactFlowProvider>
  );
}
