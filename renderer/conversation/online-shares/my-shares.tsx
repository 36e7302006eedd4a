/** Lists what the person has published. They can copy and open the links, and withdraw the pages. */
import { useCallback, useEffect, useRef, useState } from "react";
import type { ShareKind } from "../../../shared/conversation/index.ts";
import {
  Button,
  type Column,
  confirm,
  EmptyState,
  IconButton,
  SegmentedControl,
  Table,
  Tag,
} from "../../ui-kit/index.ts";
import { reportErrorToast } from "../notices/index.ts";
import { formatListTime, NotLoaded } from "../screen-kit/index.ts";
import styles from "./my-shares.module.css";
import { copyShareLink, openShareLink } from "./share-link.ts";
import { collectSharePage, listShares, revokeShare, type ShareListItem } from "./share-list.ts";
import { t } from "./texts.ts";

interface ShownShares {
  readonly items: readonly ShareListItem[];
  readonly nextOffset: number | undefined;
  readonly status: "loading" | "ready" | "failed";
}

const NOTHING_YET: ShownShares = { items: [], nextOffset: 0, status: "loading" };

function useShares(kind: ShareKind) {
  const [shown, setShown] = useState(NOTHING_YET);
  const latest = useRef<AbortController>(undefined);
  const load = useCallback(
    async (seed: readonly ShareListItem[] = [], offset = 0) => {
      latest.current?.abort();
      const run = new AbortController();
      latest.current = run;
      const isCurrent = () => latest.current === run;
      if (offset === 0) setShown(NOTHING_YET);
      try {
        const page = await collectSharePage({ service: listShares, kind, offset, signal: run.signal, seed, isCurrent });
        if (page) setShown({ ...page, status: "ready" });
      } catch (error) {
        if (!isCurrent()) return;
        if (offset === 0) setShown({ ...NOTHING_YET, status: "failed" });
        else reportErrorToast(error, { fallbackTitle: t.listFailed() });
      }
    },
    [kind],
  );
  useEffect(() => {
    void load();
    return () => latest.current?.abort();
  }, [load]);
  return { ...shown, load };
}

function isOver({ revokedAt, expiresAt, status }: ShareListItem): boolean {
  return revokedAt !== null || status === "offline" || Date.parse(expiresAt) < Date.now();
}

function State({ share }: { readonly share: ShareListItem }) {
  if (share.revokedAt !== null) return <Tag>{t.revoked()}</Tag>;
  if (share.status === "offline") return <Tag color="red">{t.offline()}</Tag>;
  if (isOver(share)) return <Tag>{t.expired()}</Tag>;
  return share.status === "online" ? <Tag color="green">{t.online()}</Tag> : <Tag color="orange">{t.reviewing()}</Tag>;
}

const DAY = new Intl.DateTimeFormat("zh-CN", { dateStyle: "medium" });

/** The day of publication, if the cloud has told it. */
function Day({ time }: { readonly time: number }) {
  return Number.isNaN(time) ? "—" : <time title={formatListTime(time)}>{DAY.format(time)}</time>;
}

export function MyShares() {
  const [kind, setKind] = useState<ShareKind>("chat");
  const { items, nextOffset, status, load } = useShares(kind);

  async function revoke({ shareId, name }: ShareListItem) {
    const question = { title: t.revokeTitle({ name }), message: t.revokeMessage(), confirmLabel: t.revoke() };
    if (!(await confirm({ ...question, danger: true }))) return;
    await revokeShare(shareId).catch((error) => reportErrorToast(error, { fallbackTitle: t.revokeFailed() }));
    await load();
  }
  const columns: Column<ShareListItem>[] = [
    { id: "name", header: t.name(), cell: ({ name }) => <span title={name}>{name}</span> },
    { id: "status", header: t.status(), width: 120, cell: (share) => <State share={share} /> },
    { id: "shared", header: t.sharedAt(), width: 128, cell: ({ sharedAt }) => <Day time={sharedAt} /> },
    { id: "expires", header: t.expiresAt(), width: 128, cell: ({ expiresAt }) => <Day time={Date.parse(expiresAt)} /> },
    {
      id: "actions",
      header: t.actions(),
      width: 124,
      align: "end",
      cell: (share) =>
        !isOver(share) && (
          <div className={styles.actions}>
            <IconButton icon="link" label={t.copyLink()} onClick={() => copyShareLink(share.shareUrl)} />
            <IconButton icon="externalLink" label={t.openLink()} onClick={() => openShareLink(share.shareUrl)} />
            <IconButton icon="unlink" label={t.revoke()} onClick={() => revoke(share)} />
          </div>
        ),
    },
  ];
  return (
    <div className={styles.list}>
      <p>{t.mySharesText()}</p>
      <SegmentedControl
        label={t.myShares()}
        value={kind}
        onChange={setKind}
        items={[
          { value: "chat", label: t.chats() },
          { value: "artifact", label: t.artifacts() },
        ]}
        className={styles.kinds}
      />
      {status !== "ready" && <NotLoaded status={status} failure={t.listFailed()} load={load} />}
      {status === "ready" && (
        <Table
          label={t.myShares()}
          columns={columns}
          rows={items}
          rowKey={({ shareId }) => shareId}
          empty={
            <EmptyState
              icon="share"
              title={t.noShares()}
              description={kind === "chat" ? t.noSharesText() : t.noFilesText()}
            />
          }
        />
      )}
      {status === "ready" && nextOffset !== undefined && (
        <Button className={styles.more} onClick={() => load(items, nextOffset)}>
          {t.more()}
        </Button>
      )}
    </div>
  );
}
