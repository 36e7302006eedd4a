import { useState } from "react";
import { isRecord } from "../../../../shared/index.ts";
import { Button, Dialog, Tabs as KitTabs, SegmentedControl } from "../../../ui-kit/index.ts";
import box from "../../box.module.css";
import { t } from "../../texts.ts";
import { RenderNode, readText } from "../nodes.ts";
import { type NodeProps, useSurface, useText } from "../surface-context.ts";
import styles from "./components.module.css";

function Line({ node: { properties }, className }: NodeProps & { readonly className?: string }) {
  const placement = {
    alignItems: useText(properties.alignment) || undefined,
    justifyContent:
      useText(properties.distribution).replace(/[A-Z]/, (letter) => `-${letter.toLowerCase()}`) || undefined,
  };
  return (
    <div className={className} style={placement}>
      {useSurface().draw(properties.children)}
    </div>
  );
}

export const Row = ({ node }: NodeProps) => <Line node={node} className={styles.row} />;
export const Column = ({ node }: NodeProps) => <Line node={node} className={styles.column} />;
export const List = ({ node }: NodeProps) => (
  <Line node={node} className={node.properties.direction === "horizontal" ? styles.strip : styles.column} />
);

export function Card({ node: { properties } }: NodeProps) {
  return <div className={box.padded}>{useSurface().draw(properties.child ?? properties.children)}</div>;
}

export function Tabs({ node: { properties } }: NodeProps) {
  const { surface, draw } = useSurface();
  const [chosen, setChosen] = useState<string>();
  const entries = Array.isArray(properties.tabItems) ? properties.tabItems.filter(isRecord) : [];
  const items = entries.map(({ title, disabled }, index) => ({
    value: String(index),
    label: readText(surface, title),
    disabled: disabled === true,
  }));
  const value = chosen ?? items.find(({ disabled }) => !disabled)?.value ?? "0";
  const panel = <div className={styles.panel}>{draw(entries[Number(value)]?.child)}</div>;
  if (properties.variant === "tertiary") {
    return (
      <div>
        <SegmentedControl items={items} value={value} onChange={setChosen} />
        {panel}
      </div>
    );
  }
  return (
    <KitTabs
      className={properties.variant === "secondary" ? styles.separated : undefined}
      items={items}
      value={value}
      onChange={setChosen}
    >
      {panel}
    </KitTabs>
  );
}

export function Modal({ node: { properties } }: NodeProps) {
  const { draw } = useSurface();
  const [isOpen, setOpen] = useState(false);
  const title = useText(properties.title) || t.details();
  const entry = properties.entryPointChild;
  // A button at this place opens the dialog, whatever action the agent gave it.
  const face = entry instanceof RenderNode && entry.type === "Button" ? entry.properties.child : entry;
  return (
    <>
      <Button className={styles.button} aria-haspopup="dialog" onClick={() => setOpen(true)}>
        {face ? draw(face) : title}
      </Button>
      {isOpen && (
        <Dialog title={title} width={560} onClose={() => setOpen(false)}>
          <div className={`a2ui-surface ${styles.column}`}>{draw(properties.contentChild)}</div>
        </Dialog>
      )}
    </>
  );
}
