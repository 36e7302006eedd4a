import type { Root } from "mdast";
import { CHAT_DIALECT } from "./dialect.ts";
import { isDrawable } from "./effort.ts";

self.onmessage = ({ data }: MessageEvent<string>) => {
  const tree = CHAT_DIALECT.parse(data);
  self.postMessage((isDrawable(tree) ? tree : undefined) satisfies Root | undefined);
};
