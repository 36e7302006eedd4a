/** The checks that every message has to pass. */
import { type BindingIdentity, isSameBinding } from "../../../../pptx-runtime/contract/index.ts";
import { type Permission, SlidesWorkspaceError } from "../../../../pptx-runtime/workspace/index.ts";
import { type WebContentsEntry, WebContentsRegistryError } from "../registry.ts";
import type { Router } from "./state.ts";

export function requirePermission({ actor }: WebContentsEntry, permission: Permission): void {
  if (actor.permissions.has(permission)) return;
  const message = `The Slides sender lacks the required ${permission} permission`;
  throw new WebContentsRegistryError("IPC_PERMISSION_DENIED", message);
}

export function currentIdentity({ workspace, registry }: Router, entry: WebContentsEntry): BindingIdentity {
  const { documentId } = workspace.documentMetrics(registry.requireAccess(entry));
  return { documentId, bindingGeneration: registry.requireBindingGeneration(entry) };
}

export function requireBindingIdentity(router: Router, entry: WebContentsEntry, claimed: BindingIdentity): void {
  if (isSameBinding(currentIdentity(router, entry), claimed)) return;
  throw new SlidesWorkspaceError("STALE_REVISION", "The Slides request belongs to a stale document binding");
}
