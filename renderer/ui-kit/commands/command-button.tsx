import type { ComponentProps } from "react";
import { classNames, type Styled } from "../class-names.ts";
import { Icon } from "../icons/icon.tsx";
import type { IconName } from "../icons/icon-table.ts";
import { Tooltip } from "../overlays/tooltip.tsx";
import type { ControlSize } from "../ribbon/layout.ts";
import type { Command } from "./command.ts";
import styles from "./command-button.module.css";
import { useAppearance, usePerform } from "./command-provider.tsx";

interface ToolButtonProps extends ComponentProps<"button"> {
  readonly label: string;
  readonly icon?: IconName;
  readonly size: ControlSize;
  readonly note?: string;
  readonly keys?: string;
  readonly enabled?: boolean;
  readonly checked?: boolean;
  readonly swatch?: string;
  readonly arrow?: boolean;
  /** Replaces the label. If it is empty, there is none. */
  readonly caption?: string;
}

/**
 * A flat button for ribbons and toolbars. If it is disabled, it can still have the focus and a tooltip, which explains
 * the reason.
 */
export function ToolButton(props: ToolButtonProps) {
  const { label, icon, size, note, keys, enabled = true, checked, swatch, arrow, caption, hidden, ...rest } = props;
  if (hidden) return null;
  const text = caption ?? (size === "icon" && icon ? "" : label);
  const silent = Boolean(rest["aria-expanded"]) || (size === "large" && !note && !keys);
  return (
    <Tooltip content={label} keys={keys} note={note} disabled={silent}>
      <button
        type="button"
        aria-label={label}
        aria-pressed={checked}
        {...rest}
        aria-disabled={!enabled || undefined}
        onClick={enabled ? rest.onClick : undefined}
        className={classNames(styles.tool, rest.className)}
        data-size={size}
      >
        {icon && (
          <span className={styles.glyph}>
            <Icon name={icon} size={size === "large" ? 24 : 16} />
            {swatch && <span className={styles.swatch} style={{ background: swatch }} />}
          </span>
        )}
        {text && <span className={styles.label}>{text}</span>}
        {arrow && <Icon name="chevronDown" size={12} className={styles.arrow} />}
      </button>
    </Tooltip>
  );
}

interface CommandButtonProps<State> extends Styled {
  readonly command: Command<State>;
  readonly size?: ControlSize;
  readonly swatch?: string;
  readonly caption?: string;
}

export function CommandButton<State>({ command, size = "small", ...rest }: CommandButtonProps<State>) {
  const appearance = useAppearance(command);
  const perform = usePerform<State>();
  return (
    <ToolButton
      {...appearance}
      {...rest}
      icon={command.icon}
      size={size}
      data-command={command.id}
      onClick={({ detail }) => perform((state) => command.run(state, detail))}
    />
  );
}
