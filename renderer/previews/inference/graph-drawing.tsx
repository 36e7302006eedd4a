import { useId } from "react";
import type { InferenceNode } from "../../../shared/reports/index.ts";
import { isWebAddress } from "../../rich-content/index.ts";
import { Icon } from "../../ui-kit/index.ts";
import styles from "./inference.module.css";
import type { GraphLayout } from "./layout.ts";
import { t } from "./texts.ts";

function Citation({ node: { url, source, title, label } }: { readonly node: InferenceNode }) {
  const host = isWebAddress(url) && URL.canParse(url) ? new URL(url).host : undefined;
  const name = source || host || t.reference();
  const words = title || label || name;
  return (
    <>
      <span className={styles.origin}>
        <Icon name="globe" size={14} />
        {host ? (
          <a href={url} target="_blank" rel="noopener noreferrer" onPointerDown={(press) => press.stopPropagation()}>
            {name}
          </a>
        ) : (
          <span>{name}</span>
        )}
      </span>
      <span className={styles.title} title={words}>
        {words}
      </span>
    </>
  );
}

export function GraphDrawing({ layout, zoom }: { readonly layout: GraphLayout; readonly zoom: number }) {
  const { width, height, nodes, edges } = layout;
  const arrow = useId();
  return (
    <div className={styles.drawing} style={{ width, height, zoom }}>
      <svg width={width} height={height} aria-hidden="true">
        <marker id={arrow} viewBox="0 0 8 8" refX="8" refY="4" markerWidth="6" markerHeight="6" orient="auto">
          <path d="M0 0 8 4 0 8z" fill="currentColor" />
        </marker>
        {edges.map(({ id, path }) => (
          <path key={id} d={path} fill="none" stroke="currentColor" strokeWidth={1.25} markerEnd={`url(#${arrow})`} />
        ))}
      </svg>
      {nodes.map(({ node, position, ...size }) => (
        <div
          key={node.id}
          title={node.label}
          data-node-type={node.type}
          className={styles.node}
          style={{ left: position.x, top: position.y, ...size }}
        >
          {node.type === "citation_node" ? (
            <Citation node={node} />
          ) : (
            <span className={styles.words}>{node.label || t.unnamed()}</span>
          )}
        </div>
      ))}
      {edges
        .filter(({ label }) => label)
        .map(({ id, label, labelAt }) => (
          <span key={id} title={label} className={styles.edgeLabel} style={{ left: labelAt.x, top: labelAt.y }}>
            {label}
          </span>
        ))}
    </div>
  );
}
