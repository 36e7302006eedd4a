import { useStore } from "zustand";
import type { AnimationInput, AnimationItem } from "../../../pptx-runtime/contract/index.ts";
import { paragraphsOf } from "../../../pptx-runtime/paint/index.ts";
import type { RenderNode } from "../../../pptx-runtime/render/portable.ts";
import {
  Button,
  EmptyState,
  Field,
  Icon,
  IconButton,
  NumberField,
  PaneSection,
  Select,
  SidePane,
} from "../../ui-kit/index.ts";
import {
  canEditSlide,
  closePane,
  currentSlide,
  editor,
  findNode,
  isShape,
  reportFailure,
  select,
  useEditor,
  writtenText,
} from "../editor/index.ts";
import styles from "./animations.module.css";
import { changeAnimations, paneEntry } from "./commands.ts";
import { EffectIcon } from "./effect-icon.tsx";
import { DEFAULT_MOTION_PATH } from "./playing/effects.ts";
import { previewAnimations } from "./preview.tsx";
import { effectNames, mediaCalls, t } from "./texts.ts";

const TRIGGERS = ["onClick", "withPrev", "afterPrev"] as const;
const PATHS = [
  [t.right, DEFAULT_MOTION_PATH],
  [t.left, "M 0 0 L -0.25 0"],
  [t.up, "M 0 0 L 0 -0.25"],
  [t.down, "M 0 0 L 0 0.25"],
  [t.arc, "M 0 0 C 0.05 -0.2 0.2 -0.2 0.25 0"],
  [t.loop, "M 0 0 C 0.15 0 0.15 0.3 0 0.3 C -0.15 0.3 -0.15 0 0 0"],
] as const;

/** Changes the animations, and then opens the one at `chosen` in the pane. */
function change(edit: Parameters<typeof changeAnimations>[0], chosen: number | null): void {
  changeAnimations(edit).then(() => paneEntry.setState({ index: chosen }), reportFailure);
}

function move(from: number, to: number): void {
  change((items) => items.toSpliced(from, 1).toSpliced(to, 0, ...items.slice(from, from + 1)), to);
}

export function AnimationPane() {
  const items = useEditor((state) => state.animations);
  const chosenIndex = useStore(paneEntry).index;
  const slide = useEditor(currentSlide);
  const selectedIds = useEditor((state) => state.selectedIds);
  const isSelected = (item?: AnimationInput) => item !== undefined && selectedIds.includes(item.sourceId);
  // If the person has selected something on the slide, the pane shows the latest of its animations.
  const index =
    chosenIndex !== null && (selectedIds.length === 0 || isSelected(items[chosenIndex]))
      ? chosenIndex
      : items.findLastIndex(isSelected);
  if (!useEditor(canEditSlide) || items.length === 0) {
    return (
      <SidePane title={t.pane()} onClose={closePane}>
        <EmptyState icon="animation" title={t.noAnimations()} description={t.howToAdd()} />
      </SidePane>
    );
  }
  const chosen = items[index];
  const choose = (at: number, sourceId: string) => {
    paneEntry.setState({ index: at });
    select([sourceId]);
  };
  let clicks = 0;
  return (
    <SidePane title={t.pane()} onClose={closePane}>
      <div className={styles.tools}>
        <Button icon="play" onClick={() => previewAnimations(editor.getState()).catch(reportFailure)}>
          {t.preview()}
        </Button>
        <IconButton
          icon="arrowUp"
          label={t.earlier()}
          disabled={!chosen || index === 0}
          onClick={() => move(index, index - 1)}
        />
        <IconButton
          icon="arrowDown"
          label={t.later()}
          disabled={!chosen || !items[index + 1]}
          onClick={() => move(index, index + 1)}
        />
        <IconButton
          icon="delete"
          label={t.remove()}
          disabled={!chosen}
          onClick={() => change((all) => all.toSpliced(index, 1), null)}
        />
      </div>
      <ol className={styles.list}>
        {items.map(({ sourceId, targetName, effect, trigger, paragraph, media }, at) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: an animation is known by its place alone
          <li key={at}>
            <button type="button" aria-pressed={at === index} onClick={() => choose(at, sourceId)}>
              <span className={styles.click}>{trigger === "onClick" && ++clicks}</span>
              {media ? <Icon name="play" size={16} /> : <EffectIcon effect={effect} size={16} />}
              <span className={styles.target}>{shownName(findNode(slide, sourceId), targetName, paragraph)}</span>
              <span>{media ? mediaCalls[media]() : effectNames[effect]()}</span>
            </button>
          </li>
        ))}
      </ol>
      {chosen && <Timing key={index} item={chosen} index={index} />}
    </SidePane>
  );
}

/** What the list calls an element: its words, or else its name in the file if people can make sense of that. */
function shownName(node: RenderNode | undefined, name: string, paragraph?: number): string {
  if (paragraph !== undefined) return paragraphText(node, paragraph) || t.paragraph({ n: paragraph + 1 });
  const words = node && writtenText(node);
  if (words) return words;
  const [, kind, number = ""] = /^(ph|Shape |TextBox )(\d+)$/.exec(name) ?? [];
  if (!kind) return name;
  return (kind === "ph" ? t.placeholderName : kind === "Shape " ? t.shapeName : t.textBoxName)({ n: number });
}

function paragraphText(node: RenderNode | undefined, paragraph: number): string {
  if (!isShape(node) || !node.text) return "";
  return writtenText({ ...node, text: { ...node.text, lines: paragraphsOf(node.text)[paragraph] ?? [] } });
}

function Timing({ item, index }: { readonly item: AnimationItem; readonly index: number }) {
  const set = (patch: Partial<AnimationInput>) =>
    changeAnimations((items) => items.map((each, at) => (at === index ? { ...each, ...patch } : each))).catch(
      reportFailure,
    );
  const seconds = (label: string, key: "durationMs" | "delayMs") => (
    <Field label={label}>
      <NumberField
        value={item[key] / 1000}
        min={0}
        max={86_400}
        step={0.25}
        decimals={2}
        unit={t.seconds()}
        onChange={(value) => set({ [key]: Math.round(value * 1000) })}
      />
    </Field>
  );
  const path = item.motionPath ?? DEFAULT_MOTION_PATH;
  const paths = PATHS.some(([, known]) => known === path) ? PATHS : [[t.custom, path] as const, ...PATHS];
  return (
    <PaneSection title={t.timing()}>
      <Field label={t.trigger()}>
        <Select
          value={item.trigger}
          options={TRIGGERS.map((value) => ({ value, label: t[value]() }))}
          onChange={(trigger) => set({ trigger })}
        />
      </Field>
      {!item.media && seconds(t.duration(), "durationMs")}
      {seconds(t.delay(), "delayMs")}
      {item.effect === "motionPath" && (
        <Field label={t.path()}>
          <Select
            value={path}
            options={paths.map(([label, value]) => ({ value, label: label() }))}
            onChange={(motionPath) => set({ motionPath })}
          />
        </Field>
      )}
    </PaneSection>
  );
}
