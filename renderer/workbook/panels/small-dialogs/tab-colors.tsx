import { ColorPicker, defineMessages, PopoverAt } from "../../../ui-kit/index.ts";

const t = defineMessages({
  tabColor: ["工作表标签颜色", "Tab color"],
  none: ["无颜色", "No color"],
});

interface TabColorsProps {
  /** The one that is coloured. */
  readonly tab: Element | null | undefined;
  readonly color: string | null | undefined;
  readonly onCommand: (command: string) => void;
  readonly onClose: () => void;
}

export function TabColors({ tab, color, onCommand, onClose }: TabColorsProps) {
  const { x = 0, y = 0 } = tab?.getBoundingClientRect() ?? {};
  function choose(choice: string) {
    onClose();
    onCommand(`tab-color:${choice}`);
  }
  return (
    <PopoverAt label={t.tabColor()} point={{ x, y }} onClose={onClose}>
      <ColorPicker
        value={color}
        noneLabel={t.none()}
        onNone={() => choose("none")}
        onPick={(choice) => choose(choice.color)}
      />
    </PopoverAt>
  );
}
