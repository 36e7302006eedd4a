// biome-ignore-all lint/suspicious/noArrayIndexKey: the lines of a diff never move
import { useMemo, useState } from "react";
import { SegmentedControl } from "../../ui-kit/index.ts";
import box from "../box.module.css";
import { CodeBlockWithCopy } from "../markdown/code-block.tsx";
import { t } from "../texts.ts";
import styles from "./blocks.module.css";
import { type DiffLine, type Hunk, pairDiffLines, parseUnifiedDiff } from "./diff.ts";
import type { BlockOf } from "./records.ts";

const SIGNS = { header: "⋯", add: "+ ", remove: "- ", context: "  " };

/**
 * The lines of a hunk. It begins with a mark for the omitted lines above it, unless it is at the beginning of the file.
 */
function linesOf({ header, lines }: Hunk): DiffLine[] {
  return /^@@ -[01]\b/.test(header) ? lines.slice(1) : lines;
}

function LineCells({ line, numbers }: { line?: DiffLine; numbers: readonly ("oldLine" | "newLine")[] }) {
  const type = line?.type ?? "filler";
  return (
    <>
      {numbers.map((number) => (
        <td key={number} className={styles.lineNumber} data-type={type}>
          {line?.[number]}
        </td>
      ))}
      <td data-type={type}>{line && SIGNS[line.type] + line.content}</td>
    </>
  );
}

function UnifiedDiffTable({ hunks }: { readonly hunks: readonly Hunk[] }) {
  return (
    <table className={styles.diff}>
      <tbody>
        {hunks.flatMap(linesOf).map((line, index) => (
          <tr key={index}>
            <LineCells line={line} numbers={["oldLine", "newLine"]} />
          </tr>
        ))}
      </tbody>
    </table>
  );
}

function SplitDiffTable({ hunks }: { readonly hunks: readonly Hunk[] }) {
  return (
    <table className={styles.diff}>
      <tbody>
        {hunks
          .flatMap((hunk) => pairDiffLines(linesOf(hunk)))
          .map(({ left, right }, index) => (
            <tr key={index}>
              <LineCells line={left} numbers={["oldLine"]} />
              <LineCells line={right} numbers={["newLine"]} />
            </tr>
          ))}
      </tbody>
    </table>
  );
}

export function DiffBlock({ block }: { readonly block: BlockOf<"diff"> }) {
  const files = useMemo(() => parseUnifiedDiff(block.diff), [block.diff]);
  const [layout, setLayout] = useState<"unified" | "split">("unified");
  if (files.length === 0) return <CodeBlockWithCopy source={block.diff} language="diff" />;
  const Table = layout === "unified" ? UnifiedDiffTable : SplitDiffTable;
  const layouts = (["unified", "split"] as const).map((value) => ({ value, label: t[value]() }));
  return (
    <div className={box.box}>
      {files.map(({ path, hunks }, index) => (
        <div key={index}>
          <div className={box.bar} data-density="compact">
            <span className={styles.name}>{path}</span>
            {index === 0 && (
              <SegmentedControl label={t.diffLayout()} items={layouts} value={layout} onChange={setLayout} />
            )}
          </div>
          <Table hunks={hunks} />
        </div>
      ))}
    </div>
  );
}
