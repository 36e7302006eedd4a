/** A small picture of a document's first page. */
import { useEffect, useRef, useState } from "react";
import type { DesktopData, DesktopPayload } from "../../../shared/desktop/index.ts";
import { fileIconForName } from "../../rich-content/index.ts";
import { invokeDesktopChannel } from "../desktop/index.ts";
import styles from "./documents.module.css";

type Cover = DesktopData<"documents.cover">;
type Source = DesktopPayload<"documents.cover">;

/** Covers by document and time of the last change, so that a cover that was seen before appears at once. */
const known = new Map<string, Promise<Cover>>();

function load(key: string, source: Source): Promise<Cover> {
  const cover = known.get(key) ?? invokeDesktopChannel("documents.cover", source).catch(() => null);
  known.set(key, cover);
  return cover;
}

/** A slide as the editors draw it, but small. */
export function SlidePicture({ slide, onFailed }: { readonly slide: unknown; readonly onFailed: () => void }) {
  const canvas = useRef<HTMLCanvasElement>(null);
  // biome-ignore lint/correctness/useExhaustiveDependencies: a cover never changes
  useEffect(() => {
    import("./slide-painting.ts")
      .then(({ paintCover }) => canvas.current && paintCover(canvas.current, slide))
      .catch(onFailed);
  }, [slide]);
  return <canvas ref={canvas} aria-hidden />;
}

const COLUMNS = 5;
const ROWS = 10;
const NUMBER = /^[-+(]?[¥$€]?[\d,.]+%?\)?$/;

/** The first cells of a sheet, padded with empty ones up to the edge. */
function SheetCover({ cells }: { readonly cells: readonly (readonly string[])[] }) {
  const shown = Array.from(
    { length: ROWS * COLUMNS },
    (_, at) => cells[Math.floor(at / COLUMNS)]?.[at % COLUMNS] ?? "",
  );
  return (
    <span aria-hidden className={styles.cells}>
      {shown.map((cell, at) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: cells have no names but their places
        <span key={at} data-number={NUMBER.test(cell) || undefined} data-over={cell !== "" && shown[at + 1] === ""}>
          {cell}
        </span>
      ))}
    </span>
  );
}

interface DocumentCoverProps {
  readonly of: Source;
  readonly name: string;
  readonly changedAt: number;
  readonly iconSize?: number;
}

export function DocumentCover({ of, name, changedAt, iconSize = 36 }: DocumentCoverProps) {
  const [cover, setCover] = useState<Cover>(null);
  const key = `${changedAt} ${JSON.stringify(of)}`;
  // biome-ignore lint/correctness/useExhaustiveDependencies: the key says all
  useEffect(() => {
    let isShown = true;
    void load(key, of).then((loaded) => isShown && setCover(loaded));
    return () => {
      isShown = false;
    };
  }, [key]);
  return (
    <span className={styles.cover}>
      {cover && "slide" in cover && <SlidePicture slide={cover.slide} onFailed={() => setCover(null)} />}
      {cover && "cells" in cover && <SheetCover cells={cover.cells} />}
      {!cover && <img src={fileIconForName(name)} alt="" width={iconSize} height={iconSize} />}
    </span>
  );
}
