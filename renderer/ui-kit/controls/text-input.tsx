import { type ChangeEvent, type ComponentProps, useState } from "react";
import { classNames } from "../class-names.ts";
import { Icon } from "../icons/icon.tsx";
import type { IconName } from "../icons/icon-table.ts";
import { t } from "../texts.ts";
import { IconButton } from "./button.tsx";
import { useNaming } from "./field.tsx";
import styles from "./input.module.css";
import { NATIVE_DATE_INPUT_CSS } from "./native-date-input.ts";

interface TextProps<Element> {
  readonly label?: string;
  readonly onValueChange?: (value: string) => void;
  readonly onChange?: (event: ChangeEvent<Element>) => void;
}

function useTextProps<Element extends { value: string }>({ label, onValueChange, onChange }: TextProps<Element>) {
  return {
    ...useNaming(label),
    onChange(event: ChangeEvent<Element>) {
      onChange?.(event);
      onValueChange?.(event.target.value);
    },
  };
}

const DATE_TYPE = /^(date|month|time|datetime-local)$/;

type InputProps = Omit<ComponentProps<"input">, "onChange"> & TextProps<HTMLInputElement>;

export function TextInput({
  label,
  onValueChange,
  onChange,
  icon,
  className,
  ...rest
}: InputProps & { readonly icon?: IconName }) {
  const text = useTextProps({ label, onValueChange, onChange });
  if (DATE_TYPE.test(rest.type ?? "")) {
    return (
      <>
        <style href="native-date-inputs" precedence="default">
          {NATIVE_DATE_INPUT_CSS}
        </style>
        <input className={classNames(styles.padded, className)} {...text} {...rest} />
      </>
    );
  }
  if (!icon) return <input className={classNames(styles.padded, className)} {...text} {...rest} />;
  return (
    <span className={classNames(styles.withIcon, className)}>
      <Icon name={icon} />
      <input className={styles.bare} {...text} {...rest} />
    </span>
  );
}

type TextAreaProps = Omit<ComponentProps<"textarea">, "onChange"> & TextProps<HTMLTextAreaElement>;

export function TextArea({ label, onValueChange, onChange, className, ...rest }: TextAreaProps) {
  const text = useTextProps({ label, onValueChange, onChange });
  return <textarea rows={3} className={classNames(styles.area, className)} {...text} {...rest} />;
}

interface PasswordFieldProps extends InputProps {
  readonly toggleTestId?: string;
  readonly wrapperClassName?: string;
  readonly iconClassName?: string;
  readonly inputPaddingRightClassName?: string;
}

export function PasswordField(props: PasswordFieldProps) {
  const {
    label,
    onValueChange,
    onChange,
    className,
    toggleTestId,
    wrapperClassName,
    iconClassName,
    inputPaddingRightClassName,
    ...rest
  } = props;
  const [visible, setVisible] = useState(false);
  if (visible && !rest.value) setVisible(false);
  return (
    <span className={classNames(styles.withIcon, wrapperClassName)}>
      <input
        {...useTextProps({ label, onValueChange, onChange })}
        {...rest}
        type={visible ? "text" : "password"}
        className={classNames("password-field-input", styles.password, inputPaddingRightClassName, className)}
      />
      {Boolean(rest.value) && (
        <IconButton
          size="sm"
          label={visible ? t.hidePassword() : t.showPassword()}
          icon={<Icon name={visible ? "eye" : "eyeOff"} className={iconClassName} />}
          className={styles.reveal}
          data-testid={toggleTestId}
          onClick={() => setVisible(!visible)}
        />
      )}
    </span>
  );
}
