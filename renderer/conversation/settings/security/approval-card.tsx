import { NoSearchResultsState } from "../../../ui-kit/index.ts";
import { NotLoaded, SearchField } from "../../screen-kit/index.ts";
import { useSecurityApprovalSettings } from "./approval-settings.ts";
import { Pager } from "./pager.tsx";
import styles from "./security.module.css";
import { SwitchRow } from "./switch-row.tsx";
import { t } from "./texts.ts";

export function ApprovalCard({ active }: { readonly active: boolean }) {
  const approval = useSecurityApprovalSettings(active);
  const { approvalBarEnabled, paginatedPolicies, savingPolicyIds, searchQuery } = approval;
  if (approval.loading || approval.loadFailed)
    return <NotLoaded status={approval.loading ? "loading" : "failed"} failure={t.loadFailed()} load={approval.load} />;
  return (
    <section aria-label={t.approval()} className={styles.card}>
      <SwitchRow
        title={t.approvalBar()}
        text={t.approvalBarText()}
        checked={approvalBarEnabled}
        disabled={approval.savingApprovalBar}
        onChange={approval.handleToggleApprovalBar}
      />
      <SwitchRow
        title={t.workspaceRw()}
        text={t.workspaceRwText()}
        // When agents never ask for approval at all, they don't do so here either.
        checked={approval.workspaceRwEnabled || !approvalBarEnabled}
        disabled={approval.savingWorkspaceRw || !approvalBarEnabled}
        onChange={approval.handleToggleWorkspaceRw}
      />
      {approval.hasPolicies && (
        <div className={styles.head}>
          <h4>{t.policies()}</h4>
          {approval.showSearch && (
            <SearchField label={t.searchPolicies()} query={searchQuery} onChange={approval.handleSearchChange} />
          )}
        </div>
      )}
      {paginatedPolicies.map(({ id, name, description, enabled }) => (
        <SwitchRow
          key={id}
          title={name}
          text={description}
          checked={enabled}
          disabled={savingPolicyIds.includes(id)}
          onChange={() => approval.handleTogglePolicy(id)}
        />
      ))}
      {approval.hasPolicies && paginatedPolicies.length === 0 && (
        <NoSearchResultsState onClear={() => approval.handleSearchChange("")} />
      )}
      <Pager pages={approval} onChange={approval.setPage} />
    </section>
  );
}
