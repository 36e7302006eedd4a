/** The person's permanent decisions about actions for which agents need permission. */
import type { z } from "zod";
import type { ApprovalChangeSchema, ApprovalSettings, SecurityPolicy } from "../../shared/conversation/index.ts";
import { type Backend, refuse } from "../base/index.ts";
import { allConnectors, placeOfConnector } from "../connectors/index.ts";
import { actsWithoutAsking, isWorkspaceFree, type Permission, prohibitions } from "../interactions/index.ts";
import { writePreference } from "../store/index.ts";

/** The prohibitions for what is outside of a conversation's own folder. */
const OUTSIDE: readonly (Omit<SecurityPolicy, "enabled"> & { readonly id: Permission })[] = [
  {
    id: "read-outside",
    name: "禁止读取工作文件夹之外的文件",
    description: "助手只能读取会话工作文件夹中的文件和你添加的附件",
  },
  {
    id: "list-outside",
    name: "禁止查看工作文件夹之外的文件夹",
    description: "其他文件夹中的文件名不会发送给模型服务",
  },
  {
    id: "write-outside",
    name: "禁止写入工作文件夹之外的文件",
    description: "助手的结果只会保存在会话的工作文件夹中",
  },
];

/** The decisions for all actions. Read-only tools aren't included, since they never need permission. */
function allPolicies(backend: Backend): Omit<SecurityPolicy, "enabled">[] {
  const ofConnectors = allConnectors(backend).map(({ id, name }) => ({
    id: placeOfConnector(id),
    name: `“${name}”仅使用只读工具`,
    description: "助手不能通过这个连接器修改数据",
  }));
  return [...OUTSIDE, ...ofConnectors];
}

export function approvalSettings(backend: Backend): ApprovalSettings {
  const ids = new Set(prohibitions(backend));
  return {
    approvalBarEnabled: !actsWithoutAsking(backend),
    workspaceRwEnabled: isWorkspaceFree(backend),
    policies: allPolicies(backend).map((policy) => ({ ...policy, enabled: ids.has(policy.id) })),
  };
}

export function changeApproval({ store }: Backend, change: z.infer<typeof ApprovalChangeSchema>): void {
  const { approvalBarEnabled, workspaceRwEnabled } = change;
  if (approvalBarEnabled !== undefined) writePreference(store, "actsUnasked", !approvalBarEnabled);
  if (workspaceRwEnabled !== undefined) writePreference(store, "freeWorkspace", workspaceRwEnabled);
}

/** Changes a decision. Prohibitions for connectors that were deleted are dropped at the same time. */
export function setPolicy(backend: Backend, id: string, enabled: boolean): void {
  const ids = allPolicies(backend).map((policy) => policy.id);
  if (!ids.includes(id)) refuse("NOT_FOUND");
  const before = prohibitions(backend);
  writePreference(
    backend.store,
    "forbiddenDeeds",
    ids.filter((known) => (known === id ? enabled : before.includes(known))),
  );
}
