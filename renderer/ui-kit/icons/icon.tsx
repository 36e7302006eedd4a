import { classNames, type Styled } from "../class-names.ts";
import styles from "./icon.module.css";
import { ICONS, type IconName, isIconName } from "./icon-table.ts";

interface IconProps extends Styled {
  readonly name: IconName;
  readonly size?: number;
}

/** Decoration in the current text colour; the control around it carries the name. */
export function Icon({ name, size = 16, className, ...rest }: IconProps) {
  const Glyph = ICONS[name];
  const strokeWidth = size >= 24 ? 1.4 : size <= 12 ? 2.25 : 1.75;
  return (
    <Glyph size={size} strokeWidth={strokeWidth} className={classNames(styles.icon, className)} aria-hidden {...rest} />
  );
}

/** An icon whose name comes from data. An unknown name renders nothing. */
export function VarnIcons({ name, className }: { readonly name: string; readonly className?: string }) {
  return isIconName(name) ? <Icon name={name} size={20} className={className} /> : null;
}

interface MaskIconProps {
  readonly name?: string;
  /** An icon file; wins over the name. */
  readonly src?: string;
  readonly size?: number;
  readonly className?: string;
  readonly preserveOriginalColor?: boolean;
  readonly testId?: string;
}

/** An icon file, or a named icon, in the current text colour. */
export function MaskIcon({ name = "", src, size = 20, className, preserveOriginalColor, testId }: MaskIconProps) {
  const shared = { className: classNames(styles.icon, className), "data-testid": testId };
  if (!src) return isIconName(name) ? <Icon name={name} size={size} {...shared} /> : null;
  if (preserveOriginalColor) return <img src={src} alt="" width={size} height={size} draggable={false} {...shared} />;
  const mask = `url(${JSON.stringify(src)}) center / contain no-repeat`;
  return <span aria-hidden style={{ width: size, height: size, mask, background: "currentColor" }} {...shared} />;
}

export function WarningTriangleIcon({ className }: { readonly className?: string }) {
  return (
    <svg
      viewBox="0 0 24 24"
      width={24}
      height={24}
      className={classNames(styles.warning, className)}
      aria-hidden="true"
    >
      <path
        fill="currentColor"
        fillRule="evenodd"
        d="M10.3 3.5a2 2 0 0 1 3.4 0l8.5 14.5a2 2 0 0 1-1.7 3h-17a2 2 0 0 1-1.7-3zM11 8.5v6h2v-6zm0 7.5v2h2v-2z"
      />
    </svg>
  );
}

export function SelectChevron({ open }: { readonly open: boolean }) {
  return <MaskIcon name="chevronRight" size={12} className={open ? styles.up : styles.down} />;
}
