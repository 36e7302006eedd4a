import { openLocalInDefaultApp } from "../../previews/index.ts";
import { Button } from "../../ui-kit/index.ts";
import { callBackend } from "../backend-access/index.ts";
import { findThread } from "../threads/index.ts";
import { t } from "./texts.ts";

interface OpenElsewhereProps {
  readonly threadId: string;
  readonly path: string;
}

/** Offers to open a file in the system's own program, when the editor here can't read it. */
export function OpenElsewhere({ threadId, path }: OpenElsewhereProps) {
  const file = { path, projectPath: findThread(threadId)?.projectPath };
  return <Button onClick={() => openLocalInDefaultApp({ call: callBackend }, file)}>{t.openElsewhere()}</Button>;
}
