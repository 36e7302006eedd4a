import { useEffect, useState } from "react";
import { isComposing, TextInput } from "../../../ui-kit/index.ts";

interface Props {
  readonly value: string;
  readonly onCommit: (value: string) => void;
}

const MOST_CHARACTERS = 255;

/** Tells of a text when it is finished, so that each one is a single step of the history. */
export function CommittedText({ value, onCommit }: Props) {
  const [text, setText] = useState(value);
  useEffect(() => setText(value), [value]);
  return (
    <TextInput
      maxLength={MOST_CHARACTERS}
      value={text}
      onValueChange={setText}
      onBlur={() => text.trim() !== value && onCommit(text.trim())}
      onKeyDown={(event) => {
        if (event.key === "Enter" && !isComposing(event.nativeEvent)) event.currentTarget.blur();
      }}
    />
  );
}
