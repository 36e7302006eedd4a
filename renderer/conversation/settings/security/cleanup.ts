/** The settings for emptying the trash automatically, and the list of what was deleted by that. */
import { useCallback, useEffect, useRef, useState } from "react";
import { CLEANUPS_PER_PAGE, type CleanupRecord, type RouteAnswer } from "../../../../shared/conversation/index.ts";
import { confirm } from "../../../ui-kit/index.ts";
import { callBackend } from "../../backend-access/index.ts";
import { reportErrorToast } from "../../notices/index.ts";
import { createSetting } from "../setting.ts";
import { pagesOf } from "./pages.ts";
import { t } from "./texts.ts";

const TYPING_MS = 250;

const autoCleanup = createSetting<RouteAnswer<"autoCleanup">>({
  read: () => callBackend("autoCleanup"),
  write: ({ autoCleanupEnabled }) => callBackend("setAutoCleanup", { body: { autoCleanupEnabled } }),
});

export function useAutoCleanup(active: boolean, onCleaned: () => void) {
  const { value: setting, loadFailed, isSaving } = autoCleanup.useSetting();
  useEffect(() => {
    if (active) void autoCleanup.load();
  }, [active]);

  async function handleToggleAutoCleanup(enabled: boolean): Promise<void> {
    if (!setting) return;
    const days = setting.retentionDays;
    const question = { title: t.cleanupTitle(), message: t.cleanupMessage({ days }), confirmLabel: t.enable() };
    if (enabled && !(await confirm({ ...question, danger: true }))) return;
    if (await autoCleanup.change({ ...setting, autoCleanupEnabled: enabled })) onCleaned();
  }
  return {
    autoCleanupEnabled: setting?.autoCleanupEnabled ?? false,
    retentionDays: setting?.retentionDays ?? 0,
    loading: !setting && !loadFailed,
    loadFailed: !setting && loadFailed,
    saving: isSaving,
    load: autoCleanup.load,
    handleToggleAutoCleanup,
  };
}

interface ShownRecords {
  readonly records: readonly CleanupRecord[];
  readonly total: number;
  readonly page: number;
  readonly search: string;
}

export function useCleanupRecords(active: boolean) {
  const [shown, setShown] = useState<ShownRecords>();
  const [searchQuery, setQuery] = useState("");
  const [loadingPage, setLoadingPage] = useState<number>();
  const latest = useRef(0);

  const load = useCallback(async (search: string, page: number) => {
    const own = ++latest.current;
    setLoadingPage(page);
    try {
      const found = await callBackend("cleanupRecords", { query: { search, page } });
      if (own === latest.current) setShown({ ...found, page, search });
    } catch (error) {
      if (own === latest.current) reportErrorToast(error, { fallbackTitle: t.recordsFailed() });
    }
    if (own === latest.current) setLoadingPage(undefined);
  }, []);
  useEffect(() => {
    if (active) void load("", 1);
  }, [active, load]);

  const typing = useRef<ReturnType<typeof setTimeout>>(undefined);
  useEffect(() => () => clearTimeout(typing.current), []);
  function setSearchQuery(query: string): void {
    setQuery(query);
    clearTimeout(typing.current);
    typing.current = setTimeout(load, TYPING_MS, query, 1);
  }
  const { records = [], total = 0, page = 1, search = "" } = shown ?? {};
  const isLoading = loadingPage !== undefined;
  return {
    records,
    searchQuery,
    loadingPage,
    ...pagesOf(total, CLEANUPS_PER_PAGE, page),
    /** The search field is shown when there is anything to search, or a search that has found nothing. */
    showSearchInput: Boolean(searchQuery || search) || total > 0,
    showSearchLoading: isLoading && shown !== undefined && searchQuery !== search,
    showInitialLoading: isLoading && shown === undefined,
    showEmptyState: shown !== undefined && total === 0 && !search,
    showNoSearchResults: shown !== undefined && total === 0 && search !== "",
    setSearchQuery,
    handlePageChange: (wanted: number) => load(searchQuery, wanted),
    reload: () => load(searchQuery, 1),
  };
}
