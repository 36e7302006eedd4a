/** Shows a folder as a sortable table, with common places beside it. */
import type { FolderEntry } from "./folder-listing.ts";
import type { FolderView } from "./form.ts";

type MakeElement = <Tag extends keyof HTMLElementTagNameMap>(
  tag: Tag,
  properties: Partial<HTMLElementTagNameMap[Tag]>,
  ...children: (Node | string)[]
) => HTMLElementTagNameMap[Tag];

interface FolderActions {
  /** Opens a folder. The path can be relative to the present one. */
  visit(folder: string): void;
  /** Confirms the form with the selected files. */
  confirm(): void;
  /** Called when files are selected. If there are several, this is the first one. */
  fileSelected(name: string): void;
}

export function createFolderViews(element: MakeElement) {
  type Column = "name" | "modified" | "size";
  type Selecting = "only" | "also" | "up to";
  const COLUMNS: Readonly<Record<Column, string>> = { name: "名称", modified: "修改日期", size: "大小" };
  const TYPING_PAUSE_MS = 1000;
  const PAGE_ROWS = 10;
  /** The first Chinese character for each letter, by its pronunciation. There are none for i, u and v. */
  const FIRST_OF_LETTERS = [..."阿八嚓哒妸发旮哈讥咔垃痳拏噢妑七呥扨它穵夕丫帀"];
  const LETTERS = "abcdefghjklmnopqrstwxyz";
  const names = new Intl.Collator("zh", { numeric: true });
  const dates = new Intl.DateTimeFormat("zh-CN", {
    year: "numeric",
    month: "2-digit",
    day: "2-digit",
    hour: "2-digit",
    minute: "2-digit",
    hourCycle: "h23",
  });
  /** The sort order, which is kept for the window's next picker. */
  let order: { readonly column: Column; readonly isDescending: boolean } = { column: "name", isDescending: false };

  const isChinese = (text: string) => /^\p{Script=Han}/u.test(text);

  function compare(a: FolderEntry, b: FolderEntry): number {
    // By default, the browser puts Chinese names before Latin ones, but the usual systems don't.
    const byName = Number(isChinese(a.name)) - Number(isChinese(b.name)) || names.compare(a.name, b.name);
    const byColumn = order.column === "name" ? byName : (a[order.column] ?? 0) - (b[order.column] ?? 0) || byName;
    return Number(b.isFolder) - Number(a.isFolder) || (order.isDescending ? -byColumn : byColumn);
  }

  function sizeText(bytes: number): string {
    if (bytes < 2 ** 10) return `${bytes}B`;
    const [value, unit] = bytes < 2 ** 20 ? [bytes / 2 ** 10, "KB"] : [bytes / 2 ** 20, "MB"];
    return `${value.toFixed(value >= 10 ? 0 : 1)}${unit}`;
  }

  const letterOf = (chinese: string) =>
    LETTERS[FIRST_OF_LETTERS.findLastIndex((first) => names.compare(first, chinese) <= 0)];

  /** Tells whether a name begins with the typed text. 预算表 is also found by "ysb". */
  function begins(name: string, wanted: string): boolean {
    const characters = Array.from(name.toLowerCase());
    return Array.from(wanted.toLowerCase()).every((character, at) => {
      const own = characters[at] ?? "";
      return own === character || (isChinese(own) && letterOf(own) === character);
    });
  }

  return function drawFolder(view: FolderView, { visit, confirm, fileSelected }: FolderActions) {
    const rows = view.entries.map((entry) => {
      const { name, isFolder, modified, size } = entry;
      const texts = [modified === undefined ? "" : dates.format(modified), size === undefined ? "" : sizeText(size)];
      const cells = [name, ...texts].map((text) => element("span", { role: "gridcell" }, text));
      const row = element("div", { role: "row", tabIndex: -1, title: name, ariaSelected: "false" }, ...cells);
      row.dataset.kind = isFolder ? "folder" : "file";
      row.onclick = (event) => {
        const isAdding = event.ctrlKey || event.metaKey;
        select(row, view.multiple && event.shiftKey ? "up to" : view.multiple && isAdding ? "also" : "only");
      };
      row.ondblclick = () => open(entry);
      return { entry, row };
    });
    const isSelected = (row: HTMLElement) => row.ariaSelected === "true";
    const mark = (row: HTMLElement, selected: boolean) => {
      if (isSelected(row) !== selected) row.ariaSelected = String(selected);
    };
    const list = element("div", { role: "rowgroup", className: "entries" });
    /** The rows in their order on the screen. */
    let sorted = rows;
    /** The focused row, and the row where a selection of several began. */
    let current: HTMLElement | undefined;
    let anchor: HTMLElement | undefined;
    let typed = "";
    let typedAt = 0;

    function open({ name, isFolder }: FolderEntry): void {
      if (isFolder) visit(name);
      else confirm();
    }

    function moveTo(row: HTMLElement | undefined): void {
      if (current) current.tabIndex = -1;
      current = row;
      if (row) row.tabIndex = 0;
    }

    function select(row: HTMLElement, how: Selecting): void {
      const places = [anchor ?? row, row].map((end) => sorted.findIndex((other) => other.row === end));
      const [from, to] = [Math.min(...places), Math.max(...places)];
      for (const [at, { row: other }] of sorted.entries()) {
        const isMeant = how === "up to" ? at >= from && at <= to : other === row;
        mark(other, how === "also" ? isSelected(other) !== isMeant : isMeant);
      }
      if (how !== "up to") anchor = row;
      moveTo(row);
      row.focus();
      const file = sorted.find(({ entry, row: other }) => !entry.isFolder && isSelected(other))?.entry;
      if (file) fileSelected(file.name);
    }

    function find(text: string, from = 0): HTMLElement | undefined {
      return [...sorted.slice(from), ...sorted.slice(0, from)].find(({ entry }) => begins(entry.name, text))?.row;
    }

    /** `pressedAt` is the time of the key itself, since a busy page may handle it much later. */
    function jump(character: string, pressedAt: number): void {
      const goesOn = pressedAt - typedAt < TYPING_PAUSE_MS && typed !== character;
      typed = goesOn ? typed + character : character;
      typedAt = pressedAt;
      // Typing the same key repeatedly selects one match after another.
      const at = sorted.findIndex(({ row }) => row === current && isSelected(row));
      const row = find(typed, goesOn ? Math.max(at, 0) : at + 1);
      if (row) select(row, "only");
    }

    list.onkeydown = (event) => {
      const { key, shiftKey, ctrlKey, metaKey, altKey } = event;
      if (event.isComposing) return;
      const at = sorted.findIndex(({ row }) => row === current);
      const entry = sorted[at]?.entry;
      // Without a selection, the first arrow key selects the present row instead of moving.
      const here = rows.some(({ row }) => isSelected(row)) ? 0 : 1;
      const goals: Partial<Record<string, number>> = {
        ArrowDown: at + 1 - here,
        ArrowUp: at - 1 + here,
        PageDown: at + PAGE_ROWS,
        PageUp: at - PAGE_ROWS,
        Home: 0,
        End: sorted.length - 1,
      };
      const goal = altKey ? undefined : goals[key];
      const row = goal === undefined ? undefined : sorted[Math.max(0, Math.min(goal, sorted.length - 1))]?.row;
      const isText = key.length === 1 && !ctrlKey && !metaKey && !altKey;
      if (row) select(row, view.multiple && shiftKey ? "up to" : "only");
      else if (key === "Enter" && entry?.isFolder && current && isSelected(current)) open(entry);
      else if (key === "Backspace" && view.parent !== undefined) visit(view.parent);
      else if (isText) jump(key, event.timeStamp);
      else return;
      event.preventDefault();
      event.stopPropagation();
    };

    const heads = (Object.keys(COLUMNS) as Column[]).map((column) => {
      const button = element("button", {}, COLUMNS[column]);
      button.onclick = () => {
        const isAgain = order.column === column;
        // A column is first sorted with the newest or largest at the top.
        order = { column, isDescending: isAgain ? !order.isDescending : column !== "name" };
        sort();
      };
      return { column, head: element("span", { role: "columnheader" }, button) };
    });

    function sort(): void {
      sorted = rows.toSorted((a, b) => compare(a.entry, b.entry));
      list.append(...sorted.map(({ row }) => row));
      for (const { column, head } of heads) {
        const direction = order.isDescending ? "descending" : "ascending";
        head.ariaSort = column === order.column ? direction : "none";
      }
      moveTo(sorted.find(({ row }) => isSelected(row))?.row ?? sorted[0]?.row);
    }
    sort();
    if (rows.length === 0) Object.assign(list, { tabIndex: 0, ariaLabel: view.emptyText });

    const places = view.places.map(({ label, path, kind }) => {
      const place = element("button", { title: path, onclick: () => visit(path) }, label);
      place.dataset.kind = kind;
      place.ariaCurrent = path === view.path ? "true" : null;
      return place;
    });
    const up = element("button", { className: "up", title: "上一级文件夹", ariaLabel: "上一级文件夹" });
    up.disabled = view.parent === undefined;
    up.onclick = () => view.parent !== undefined && visit(view.parent);
    return {
      up,
      element: element(
        "div",
        { className: "folder" },
        element("nav", { ariaLabel: "快速访问" }, ...places),
        element(
          "div",
          { role: "grid", ariaLabel: "文件夹内容", ariaMultiSelectable: String(view.multiple) },
          element("div", { role: "row", className: "heads" }, ...heads.map(({ head }) => head)),
          list,
        ),
      ),
      focus: () => (current ?? list).focus(),
      /** The indexes of the selected entries. */
      selected: () => rows.flatMap(({ row }, index) => (isSelected(row) ? [index] : [])),
      /** Selects the entry for a name that is typed. */
      follow(text: string) {
        for (const { row } of rows) mark(row, false);
        if (text) find(text)?.scrollIntoView({ block: "nearest" });
      },
    };
  };
}
