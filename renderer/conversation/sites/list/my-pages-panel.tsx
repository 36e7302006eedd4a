import { useState } from "react";
import type { Site } from "../../../../shared/conversation/index.ts";
import { isFoundIn } from "../../../../shared/index.ts";
import {
  Button,
  EmptyState,
  type IconName,
  NoSearchResultsState,
  SegmentedControl,
  Select,
  Splitter,
  TextInput,
} from "../../../ui-kit/index.ts";
import { ListScreen, NotLoaded, PageLoadingFallback, SearchField } from "../../screen-kit/index.ts";
import { createSiteByChat } from "../actions.tsx";
import { SitePreviewWorkspace } from "../preview/site-preview-workspace.tsx";
import { useSitePreviewLayout } from "../preview/use-site-preview-layout.ts";
import { refreshSites, useSites } from "../site-list.ts";
import styles from "../sites.module.css";
import { t } from "../texts.ts";
import { type DayRange, isWithin, resolveSiteDateRange, SITE_DATE_PRESETS, type SiteDatePreset } from "./date-range.ts";
import { SiteCardGrid } from "./site-card-grid.tsx";
import { SelectionBar, useSiteSelection } from "./site-selection.tsx";
import { SITE_VIEWS, type SiteView } from "./site-views.ts";
import { SitesTable } from "./sites-table.tsx";

const VIEW_ICONS: Readonly<Record<SiteView, IconName>> = { card: "sorter", tile: "grid", list: "list" };

type DateChoice = SiteDatePreset | "custom";
const DATE_CHOICES: readonly DateChoice[] = [...SITE_DATE_PRESETS, "custom"];
const dateLabel = (choice: DateChoice) => (choice === "all" ? t.allDates() : t[choice]());

/** Filters the sites by words and dates. Favourites come first. */
function useFilter(sites: readonly Site[]) {
  const [search, setSearch] = useState("");
  const [dates, setDates] = useState<DateChoice>("all");
  const [days, setDays] = useState<DayRange>({});
  const range = resolveSiteDateRange(dates === "custom" ? days : dates);
  const found = sites
    .filter(({ name, updatedAt }) => isFoundIn([name], search) && isWithin(updatedAt, range))
    .sort((one, other) => Number(other.favorite) - Number(one.favorite));
  function clear() {
    setSearch("");
    setDates("all");
  }
  const controls = (
    <>
      <SearchField label={t.search()} query={search} onChange={setSearch} />
      <Select
        label={t.dates()}
        width={112}
        value={dates}
        options={DATE_CHOICES.map((value) => ({ value, label: dateLabel(value) }))}
        onChange={setDates}
      />
      {dates === "custom" &&
        (["from", "to"] as const).map((end) => (
          <TextInput
            key={end}
            type="date"
            label={t[end]()}
            value={days[end] ?? ""}
            onValueChange={(day) => setDays({ ...days, [end]: day || undefined })}
          />
        ))}
    </>
  );
  return { found, clear, controls };
}

interface MyPagesPanelProps {
  readonly view: SiteView;
  readonly onViewChange: (view: SiteView) => void;
  readonly previewId: string | undefined;
  readonly onOpenPreview: (id: string) => void;
  readonly onClosePreview: () => void;
}

export function MyPagesPanel({ view, onViewChange, previewId, onOpenPreview, onClosePreview }: MyPagesPanelProps) {
  const { sites, status } = useSites();
  const { found, clear, controls } = useFilter(sites);
  const selection = useSiteSelection(found);
  const isSelecting = view === "list" && selection.isOn;
  const { containerRef, layout, resize, resetWidth } = useSitePreviewLayout();
  const createButton = (
    <Button variant="primary" icon="add" onClick={createSiteByChat}>
      {t.create()}
    </Button>
  );
  const isOpen = previewId !== undefined;
  const shown = { sites: found, openId: previewId, onOpen: onOpenPreview };

  function content() {
    if (status === "loading") return <PageLoadingFallback text={t.loading()} />;
    if (status === "failed") return <NotLoaded status={status} failure={t.loadFailed()} load={refreshSites} />;
    if (sites.length === 0) return <EmptyState image="/images/no-data.svg" title={t.none()} action={createButton} />;
    return (
      <>
        <div className={styles.toolbar}>
          {isSelecting ? <SelectionBar selection={selection} /> : controls}
          {view === "list" && !isSelecting && <Button onClick={selection.begin}>{t.batch()}</Button>}
          {!isSelecting && (
            <SegmentedControl
              label={t.view()}
              className={styles.views}
              value={view}
              items={SITE_VIEWS.map((value) => ({ value, label: t[value](), icon: VIEW_ICONS[value] }))}
              onChange={onViewChange}
            />
          )}
        </div>
        {found.length === 0 && <NoSearchResultsState onClear={clear} />}
        {found.length > 0 &&
          (view === "list" ? (
            <SitesTable {...shown} selection={selection} />
          ) : (
            <SiteCardGrid {...shown} isTiled={view === "tile"} />
          ))}
      </>
    );
  }
  return (
    <div ref={containerRef} className={styles.split} data-open={isOpen}>
      <div className={styles.listSide} inert={isOpen && layout.covers}>
        <ListScreen title={t.title()} description={t.description()} actions={sites.length > 0 && createButton} isWide>
          {content()}
        </ListScreen>
      </div>
      {isOpen && !layout.covers && (
        <Splitter
          label={t.previewWidth()}
          pane="right"
          value={layout.width}
          min={layout.min}
          max={layout.max}
          onChange={resize}
          onReset={resetWidth}
        />
      )}
      {isOpen && (
        <div
          className={styles.previewSide}
          data-covers={layout.covers}
          style={{ width: layout.covers ? undefined : layout.width }}
        >
          <SitePreviewWorkspace key={previewId} appId={previewId} onClose={onClosePreview} />
        </div>
      )}
    </div>
  );
}
