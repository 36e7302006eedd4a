import type { WishStatus, WishType } from "../../../shared/conversation/index.ts";
import { Button, EmptyDataState, Icon, type IconName, Tag } from "../../ui-kit/index.ts";
import { Card, CardGrid } from "../screen-kit/index.ts";
import { t } from "./texts.ts";
import type { WishRecord } from "./wish-record.ts";
import { wishTime } from "./wish-time.ts";
import styles from "./wishes.module.css";

interface CardActions {
  readonly isAdmin: boolean;
  readonly onCardClick: (wish: WishRecord) => void;
  readonly onEdit: (wish: WishRecord) => void;
  readonly onDelete: (wish: WishRecord) => void;
  readonly onBoost: (wish: WishRecord) => void;
}

interface WishGridProps extends CardActions {
  readonly wishes: readonly WishRecord[];
  readonly isLoading: boolean;
}

const SKELETONS = ["a", "b", "c", "d", "e", "f"];

export function WishGrid({ wishes, isLoading, ...actions }: WishGridProps) {
  if (isLoading) {
    return (
      <div role="status" aria-label={t.loading()}>
        <CardGrid isWide>
          {SKELETONS.map((key) => (
            <li key={key} className={styles.skeleton} />
          ))}
        </CardGrid>
      </div>
    );
  }
  if (wishes.length === 0) return <EmptyDataState title={t.none()} />;
  return (
    <CardGrid label={t.title()} isWide>
      {wishes.map((wish) => (
        <WishCard key={wish.id} wish={wish} {...actions} />
      ))}
    </CardGrid>
  );
}

const TYPE_ICONS = {
  feature: "idea",
  improvement: "magic",
  problem: "tool",
  other: "chat",
} as const satisfies Record<WishType, IconName>;

const STATUS_COLORS = {
  pending: "default",
  planned: "blue",
  developing: "orange",
  done: "green",
  rejected: "red",
} as const satisfies Record<WishStatus, string>;

export function WishStatusTag({ wish }: { readonly wish: WishRecord }) {
  return (
    <Tag size="lg" color={STATUS_COLORS[wish.status]}>
      {wish.statusName}
    </Tag>
  );
}

interface BoostButtonProps {
  readonly wish: WishRecord;
  readonly variant?: "default" | "ghost";
  readonly onBoost: () => void;
}

/** The button to vote for a wish. It is pressed while the person's own vote counts. */
export function BoostButton({ wish, variant, onBoost }: BoostButtonProps) {
  const text = `${wish.boostedByMe ? t.boosted() : t.boost()} ${wish.boostCount}`;
  return (
    <Button
      variant={variant}
      icon="thumbsUp"
      aria-pressed={wish.boostedByMe}
      aria-label={`${text}：${wish.title}`}
      className={styles.boost}
      onClick={onBoost}
    >
      {text}
    </Button>
  );
}

function WishCard({
  wish,
  isAdmin,
  onCardClick,
  onEdit,
  onDelete,
  onBoost,
}: CardActions & { readonly wish: WishRecord }) {
  return (
    <Card
      picture={
        <span className={styles.type}>
          <Icon name={TYPE_ICONS[wish.type]} size={20} />
        </span>
      }
      name={wish.title}
      label={t.openWish(wish)}
      opens={() => onCardClick(wish)}
      badges={[wish.typeName, wish.authorName, wishTime(wish.createdAt)].filter(Boolean).join(" · ")}
      toggle={<WishStatusTag wish={wish} />}
      text={wish.description}
      actions={
        <>
          <BoostButton wish={wish} variant="ghost" onBoost={() => onBoost(wish)} />
          {wish.createdByMe && (
            <Button variant="ghost" aria-label={t.editWish(wish)} onClick={() => onEdit(wish)}>
              {t.edit()}
            </Button>
          )}
          {(wish.createdByMe || isAdmin) && (
            <Button variant="ghost" aria-label={t.deleteWish(wish)} onClick={() => onDelete(wish)}>
              {t.delete()}
            </Button>
          )}
        </>
      }
    />
  );
}
