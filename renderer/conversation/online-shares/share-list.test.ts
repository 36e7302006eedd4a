import { afterEach, expect, test, vi } from "vitest";
import { collectSharePage, listShares, PAGE_SIZE, type ShareListItem, type ShareListService } from "./share-list.ts";

const RECORD = {
  share_id: "s1",
  title: "季度汇报",
  type: "chat",
  status: "online",
  created_at: "2026-03-05T08:00:00Z",
  expires_at: "2026-04-05T08:00:00Z",
  share_url: "https://share.example.com/s/q3",
};
const { signal } = new AbortController();

afterEach(() => void vi.unstubAllGlobals());

function list(...data: object[]) {
  const network = vi.fn(async () => Response.json({ data, total: data.length }));
  vi.stubGlobal("fetch", network);
  return { network, page: listShares({ kind: "chat", limit: 20, offset: 40 }, signal) };
}

test("a page of shares leaves out deleted ones, but counts them", async () => {
  const { network, page } = list(RECORD, { ...RECORD, share_id: "s2", status: "deleted", created_at: "?" });
  expect(await page).toMatchObject({
    items: [{ shareId: "s1", name: "季度汇报", sharedAt: Date.UTC(2026, 2, 5, 8), revokedAt: null }],
    receivedCount: 2,
  });
  expect(network).toHaveBeenCalledWith("/api/shares?type=chat&limit=20&offset=40", expect.anything());
});

test.each([{ share_id: "" }, { type: "video" }, { status: "frozen" }, { revoked_at: 0 }])(
  "a page with a record with %j is invalid",
  (change) => expect(list(RECORD, { ...RECORD, ...change }).page).rejects.toThrow("分享列表数据无效"),
);

const item = (shareId: string, sharedAt: number): ShareListItem => ({
  shareId,
  sharedAt,
  name: shareId,
  kind: "chat",
  status: "online",
  expiresAt: "",
  revokedAt: null,
  shareUrl: "",
});

test("pages are loaded until one has visible shares", async () => {
  const hidden = { items: [], total: 500, receivedCount: PAGE_SIZE };
  const service = vi.fn<ShareListService>().mockResolvedValue(hidden);
  const all = { service, kind: "chat", offset: 0, signal, seed: [item("old", 1)], isCurrent: () => true } as const;
  expect(await collectSharePage(all)).toEqual({ items: [], nextOffset: 6 * PAGE_SIZE });

  service.mockResolvedValueOnce(hidden).mockResolvedValueOnce({ items: [item("a", 5)], total: 21, receivedCount: 1 });
  expect(await collectSharePage(all)).toEqual({ items: [item("a", 5)], nextOffset: undefined });

  service.mockClear().mockResolvedValueOnce({ ...hidden, items: [item("new", 9), item("old", 1)] });
  const more = await collectSharePage({ ...all, offset: PAGE_SIZE });
  expect(more).toEqual({ items: [item("new", 9), item("old", 1)], nextOffset: 2 * PAGE_SIZE });
  expect(service).toHaveBeenCalledTimes(1);
  expect(await collectSharePage({ ...all, isCurrent: () => false })).toBeUndefined();
});
