/** Lists the lasting permissions that the person has given to agents, and lets them be revoked. */
import { useEffect } from "react";
import { Link } from "react-router";
import type { Grant } from "../../../shared/conversation/index.ts";
import { Button, type Column, EmptyState, Table } from "../../ui-kit/index.ts";
import { callBackend, createCatalogue } from "../backend-access/index.ts";
import { threadPath } from "../base/index.ts";
import { reportErrorToast } from "../notices/index.ts";
import { formatMoment, NotLoaded, RowActions } from "../screen-kit/index.ts";
import { threadTitle, useThread } from "../threads/index.ts";
import styles from "./grant-list.module.css";
import { t } from "./texts.ts";

const catalogue = createCatalogue<{ readonly grants: readonly Grant[] }>(() => callBackend("grants"), { grants: [] });

const useGrants = catalogue.useCatalogue;
const loadGrants = catalogue.load;

function Subject({ grant: { action, place } }: { readonly grant: Grant }) {
  return (
    <div className={styles.subject}>
      <span>{action}</span>
      {place ? <code title={place}>{place}</code> : <span className={styles.anywhere}>{t.inProjects()}</span>}
    </div>
  );
}

function Validity({ threadId = "" }: Grant) {
  const thread = useThread(threadId);
  if (!threadId) return t.everywhere();
  const title = thread ? threadTitle(thread) : t.oneThread();
  return (
    <Link to={threadPath(threadId)} title={title} data-link="quiet" className={styles.thread}>
      {title}
    </Link>
  );
}

export function GrantList() {
  const { grants, status } = useGrants();
  useEffect(() => void loadGrants(), []);
  const columns: Column<Grant>[] = [
    { id: "subject", header: t.permission(), cell: (grant) => <Subject grant={grant} /> },
    { id: "validity", header: t.holdsIn(), width: 168, cell: (grant) => <Validity {...grant} /> },
    { id: "time", header: t.givenAt(), width: 148, cell: ({ givenAt }) => formatMoment(givenAt) },
    {
      id: "actions",
      header: t.actions(),
      width: 88,
      align: "end",
      cell: (grant) => (
        <RowActions>
          <Button variant="link" onClick={() => revokeGrant(grant.id)}>
            {t.revoke()}
          </Button>
        </RowActions>
      ),
    },
  ];
  const empty = <EmptyState icon="shield" title={t.noGrants()} description={t.noGrantsText()} />;
  return (
    <div className={styles.list}>
      <p>{t.securityText()}</p>
      {status !== "ready" && <NotLoaded status={status} failure={t.grantsFailed()} load={loadGrants} />}
      {status === "ready" && (
        <Table label={t.security()} columns={columns} rows={grants} rowKey={({ id }) => id} empty={empty} />
      )}
    </div>
  );
}

/** Revokes a permission, so that agents must ask again. */
async function revokeGrant(id: string): Promise<void> {
  await catalogue
    .change(
      ({ grants }) => ({ grants: grants.filter((grant) => grant.id !== id) }),
      () => callBackend("revokeGrant", { params: { id } }),
    )
    .catch((error) => reportErrorToast(error, { fallbackTitle: t.revokeFailed() }));
}
