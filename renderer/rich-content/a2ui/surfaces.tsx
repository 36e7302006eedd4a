/** Renders the surfaces of messages. This module is loaded with the first of them. */
import { type ReactNode, useReducer } from "react";
import { LruCache, parsedJson } from "../../../shared/index.ts";
import box from "../box.module.css";
import { t } from "../texts.ts";
import { CATALOGUE } from "./components/catalogue.ts";
import styles from "./components/components.module.css";
import { setDataByPath } from "./data-model.ts";
import { buildTree, pathOf, RenderNode } from "./nodes.ts";
import { A2UIProcessor, type Surface } from "./processor.ts";
import { type NodeProps, SurfaceContext } from "./surface-context.ts";

/** The state of surfaces by message. It is kept here, since a message is unmounted when it is scrolled out of sight. */
const byMessage = new LruCache<string, { readonly processor: A2UIProcessor; readonly understood: boolean[] }>(100);

/** A payload is a list of messages, a single message, or one message on each line. */
function messagesOf(json: string): unknown[] {
  return [parsedJson(json) ?? json.split("\n").map(parsedJson)].flat();
}

function NodeView({ node }: NodeProps) {
  const Component = CATALOGUE.get(node.type);
  if (!Component) return <div className={box.notice}>{t.unknownComponent({ type: node.type })}</div>;
  if (!node.weight) return <Component node={node} />;
  return (
    <div className={styles.weighted} style={{ flexGrow: node.weight }}>
      <Component node={node} />
    </div>
  );
}

function draw(children: unknown): ReactNode {
  const nodes = [children].flat().filter((child) => child instanceof RenderNode);
  // biome-ignore lint/suspicious/noArrayIndexKey: one divider may be listed several times
  return nodes.map((node, index) => <NodeView key={`${node.id} ${index}`} node={node} />);
}

function SurfaceView({ surface, fallback }: { readonly surface: Surface; readonly fallback: ReactNode }) {
  const [, redraw] = useReducer((version: number) => version + 1, 0);
  const tree = buildTree(surface);
  if (!tree.root) return fallback;
  function enter({ id, properties }: RenderNode, property: string, value: unknown) {
    const path = pathOf(properties[property]);
    if (path === undefined) surface.unbound.set(id, value);
    else setDataByPath(surface.dataModel, path, value);
    redraw();
  }
  return (
    <SurfaceContext value={{ surface, tree, enter, draw }}>
      <div className={`a2ui-surface ${styles.column}`}>{draw(tree.root)}</div>
    </SurfaceContext>
  );
}

interface SurfacesProps {
  /** All payloads of the chat message, since a later one may change a surface of an earlier one. */
  readonly payloads: readonly string[];
  /** The index of this payload. The surfaces that it creates are rendered here. */
  readonly index: number;
  readonly messageId: string;
  readonly fallback: ReactNode;
}

export default function Surfaces({ payloads, index, messageId, fallback }: SurfacesProps) {
  const { processor, understood } = byMessage.getOrCreate(messageId + payloads[0], () => ({
    processor: new A2UIProcessor(),
    understood: [],
  }));
  for (const json of payloads.slice(processor.batches)) understood.push(processor.processMessages(messagesOf(json)));
  if (!understood[index]) return fallback;
  return [...processor.surfaces.values()]
    .filter(({ batch, rootId }) => batch === index && rootId !== undefined)
    .map((surface) => <SurfaceView key={surface.id} surface={surface} fallback={fallback} />);
}
