import { useState } from "react";
import { WISH_ORDERS, WISH_STATUSES, WISH_TYPES } from "../../../shared/conversation/index.ts";
import { Button, SegmentedControl, Select, toast } from "../../ui-kit/index.ts";
import { reportErrorToast } from "../notices/index.ts";
import { ListScreen, NotLoaded } from "../screen-kit/index.ts";
import { t } from "./texts.ts";
import { useWishes, type WishFilter } from "./use-wishes.ts";
import { type BoostResult, boostWish, deleteWish, withBoost, withStatus } from "./wish-actions.ts";
import { WishDetail } from "./wish-detail.tsx";
import { DeleteWishDialog } from "./wish-dialogs.tsx";
import { WishForm } from "./wish-form.tsx";
import { WishGrid } from "./wish-grid.tsx";
import type { WishRecord } from "./wish-record.ts";
import styles from "./wishes.module.css";

const ALL: WishFilter = { isMine: false, type: "", status: "", order: "latest" };

export function WishWallPage() {
  const [filter, setFilter] = useState(ALL);
  const { wishes, total, isAdmin, status, reload, loadMore, change } = useWishes(filter);
  const [shown, setShown] = useState<WishRecord>();
  const [doomed, setDoomed] = useState<WishRecord>();
  const [form, setForm] = useState<{ readonly wish: WishRecord | undefined }>();

  async function boost({ id, boostedByMe }: WishRecord): Promise<BoostResult | undefined> {
    try {
      const result = await boostWish(id, { action: boostedByMe ? "unboost" : "boost" });
      change(id, (wish) => withBoost(wish, result));
      return result;
    } catch (error) {
      const fallbackTitle = boostedByMe ? t.unboostFailed() : t.boostFailed();
      reportErrorToast(error, { fallbackTitle, fallbackMessage: t.tryLater() });
      return undefined;
    }
  }
  async function remove({ id }: WishRecord) {
    try {
      await deleteWish(id);
    } catch (error) {
      reportErrorToast(error, { fallbackTitle: t.deleteFailed(), fallbackMessage: t.tryLater() });
      return;
    }
    toast(t.deleted(), { tone: "success", duration: 3000 });
    setShown(undefined);
    void reload();
  }

  return (
    <ListScreen
      title={t.title()}
      description={t.description()}
      className={styles.wall}
      isWide
      actions={
        <Button variant="primary" icon="add" onClick={() => setForm({ wish: undefined })}>
          {t.create()}
        </Button>
      }
    >
      <Filters filter={filter} onChange={setFilter} />
      {status === "failed" ? (
        <NotLoaded status={status} failure={t.listFailed()} load={reload} />
      ) : (
        <WishGrid
          wishes={wishes}
          isLoading={status === "loading"}
          isAdmin={isAdmin}
          onCardClick={setShown}
          onEdit={(wish) => setForm({ wish })}
          onDelete={setDoomed}
          onBoost={boost}
        />
      )}
      {status === "ready" && wishes.length < total && (
        <Button className={styles.more} onClick={loadMore}>
          {t.more()}
        </Button>
      )}

      {shown && (
        <WishDetail
          wishId={shown.id}
          title={shown.title}
          isAdmin={isAdmin}
          onClose={() => setShown(undefined)}
          onEdit={(wish) => {
            setShown(undefined);
            setForm({ wish });
          }}
          onDelete={setDoomed}
          onBoost={boost}
          onStatusChange={(id, result) => change(id, (wish) => withStatus(wish, result))}
        />
      )}
      {form && (
        <WishForm
          wish={form.wish}
          onClose={() => setForm(undefined)}
          onSuccess={() => {
            setForm(undefined);
            void reload();
          }}
        />
      )}
      <DeleteWishDialog
        open={doomed !== undefined}
        wish={doomed}
        onClose={() => setDoomed(undefined)}
        onConfirm={remove}
      />
    </ListScreen>
  );
}

interface FiltersProps {
  readonly filter: WishFilter;
  readonly onChange: (filter: WishFilter) => void;
}

function Filters({ filter, onChange }: FiltersProps) {
  const enter = (change: Partial<WishFilter>) => onChange({ ...filter, ...change });
  return (
    <div className={styles.filters}>
      <SegmentedControl
        label={t.scope()}
        value={filter.isMine ? "mine" : "all"}
        items={[
          { value: "all", label: t.everyones() },
          { value: "mine", label: t.mine() },
        ]}
        onChange={(scope) => enter({ isMine: scope === "mine" })}
      />
      <div className={styles.boxes}>
        <Select
          label={t.type()}
          width={120}
          value={filter.type}
          options={[{ value: "", label: t.allTypes() }, ...WISH_TYPES.map((value) => ({ value, label: t[value]() }))]}
          onChange={(type) => enter({ type })}
        />
        <Select
          label={t.status()}
          width={120}
          value={filter.status}
          options={[
            { value: "", label: t.allStatuses() },
            ...WISH_STATUSES.map((value) => ({ value, label: t[value]() })),
          ]}
          onChange={(status) => enter({ status })}
        />
        <Select
          label={t.order()}
          width={120}
          value={filter.order}
          options={WISH_ORDERS.map((value) => ({ value, label: t[value]() }))}
          onChange={(order) => enter({ order })}
        />
      </div>
    </div>
  );
}
