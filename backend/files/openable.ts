import { isOpenableDocument } from "../../shared/conversation/index.ts";
import { extensionOf } from "./file-name.ts";
import type { Reached } from "./reachable.ts";

/** A folder such as "A.app" or "a.{class id}" may start a program. "v1.2" and "1.概述" are only folders. */
const BUNDLE_EXTENSION = /^[a-z{]/;

export function isOpenable({ path, status }: Reached): boolean {
  return status.isDirectory() ? !BUNDLE_EXTENSION.test(extensionOf(path)) : status.isFile() && isOpenableDocument(path);
}
