/** What agents may do without asking, and what is forbidden to them. */
import { useCallback, useEffect, useState } from "react";
import type { ApprovalSettings, ApprovalSwitches, SecurityPolicy } from "../../../../shared/conversation/index.ts";
import { isFoundIn } from "../../../../shared/index.ts";
import { confirm } from "../../../ui-kit/index.ts";
import { callBackend } from "../../backend-access/index.ts";
import { changeSetting } from "../setting.ts";
import { pagesOf } from "./pages.ts";
import { t } from "./texts.ts";

const POLICIES_PER_PAGE = 3;

const withPolicy = (settings: ApprovalSettings, changed: Pick<SecurityPolicy, "id" | "enabled">): ApprovalSettings => ({
  ...settings,
  policies: settings.policies.map((policy) => (policy.id === changed.id ? { ...policy, ...changed } : policy)),
});

/** Loads the approval settings each time that their tab is opened, since connectors may have been added or removed. */
export function useSecurityApprovalSettings(active: boolean) {
  const [settings, setSettings] = useState<ApprovalSettings>();
  const [loadFailed, setLoadFailed] = useState(false);
  const [saving, setSaving] = useState<readonly string[]>([]);
  const [searchQuery, setSearchQuery] = useState("");
  const [wantedPage, setPage] = useState(1);

  const load = useCallback(async () => {
    setLoadFailed(false);
    try {
      setSettings(await callBackend("approvalSettings"));
    } catch {
      setLoadFailed(true);
    }
  }, []);
  useEffect(() => {
    if (active) void load();
  }, [active, load]);

  /** Saves a change. It contains only what has changed, because other changes may be under way. */
  async function save(
    name: string,
    enabled: boolean,
    show: (before: ApprovalSettings, value: boolean) => ApprovalSettings,
    write: () => Promise<unknown>,
  ): Promise<void> {
    setSaving((names) => [...names, name]);
    await changeSetting({
      from: !enabled,
      to: enabled,
      show: (value) => setSettings((before) => before && show(before, value)),
      write: () => write().then(() => enabled),
    });
    setSaving((names) => names.filter((one) => one !== name));
  }
  const toggle = (name: keyof ApprovalSwitches) => (enabled: boolean) =>
    save(
      name,
      enabled,
      (before, value) => ({ ...before, [name]: value }),
      () => callBackend("changeApprovalSettings", { body: { [name]: enabled } }),
    );

  async function handleToggleApprovalBar(enabled: boolean): Promise<void> {
    const question = { title: t.unaskedTitle(), message: t.unaskedMessage(), confirmLabel: t.stopAsking() };
    if (enabled || (await confirm({ ...question, danger: true }))) await toggle("approvalBarEnabled")(enabled);
  }

  const policies = settings?.policies ?? [];
  const found = policies.filter(({ name, description }) => isFoundIn([name, description], searchQuery));
  const pages = pagesOf(found.length, POLICIES_PER_PAGE, wantedPage);
  const start = (pages.page - 1) * POLICIES_PER_PAGE;
  return {
    loading: !settings && !loadFailed,
    loadFailed: !settings && loadFailed,
    load,
    approvalBarEnabled: settings?.approvalBarEnabled ?? true,
    workspaceRwEnabled: settings?.workspaceRwEnabled ?? false,
    savingApprovalBar: saving.includes("approvalBarEnabled"),
    savingWorkspaceRw: saving.includes("workspaceRwEnabled"),
    savingPolicyIds: saving,
    hasPolicies: policies.length > 0,
    /** A short list needs no search field. */
    showSearch: policies.length > POLICIES_PER_PAGE,
    paginatedPolicies: found.slice(start, start + POLICIES_PER_PAGE),
    ...pages,
    searchQuery,
    setPage,
    handleSearchChange(query: string) {
      setSearchQuery(query);
      setPage(1);
    },
    handleToggleApprovalBar,
    handleToggleWorkspaceRw: toggle("workspaceRwEnabled"),
    handleTogglePolicy(id: string) {
      const enabled = !policies.find((policy) => policy.id === id)?.enabled;
      return save(
        id,
        enabled,
        (before, value) => withPolicy(before, { id, enabled: value }),
        () => callBackend("setSecurityPolicy", { params: { id }, body: { enabled } }),
      );
    },
  };
}
