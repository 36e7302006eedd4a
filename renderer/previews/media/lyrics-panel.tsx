import { useEffect, useRef } from "react";
import { currentLineIndex, type Lyrics } from "./lyrics.ts";
import styles from "./media.module.css";
import { t } from "./texts.ts";

interface LyricsPanelProps {
  readonly title: string;
  readonly currentTime: number;
  readonly lyrics: Lyrics | undefined;
}

export function AudioLyricsPanel({ title, currentTime, lyrics }: LyricsPanelProps) {
  const list = useRef<HTMLOListElement>(null);
  const current = currentLineIndex(lyrics, currentTime);
  useEffect(() => {
    const line = list.current?.children[current];
    list.current?.scrollTo({ top: line instanceof HTMLElement ? line.offsetTop : 0 });
  }, [current]);
  return (
    <section aria-label={t.lyricsOf({ title })} className={styles.lyrics}>
      {/* biome-ignore lint/a11y/noNoninteractiveTabindex: it is scrolled by keyboard */}
      <ol ref={list} tabIndex={0} aria-label={t.allLyrics()}>
        {lyrics?.lines.map(({ text }, index) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: a refrain has nothing but its place
          <li key={index} aria-current={index === current || undefined}>
            {text}
          </li>
        )) ?? <li>{t.noLyrics()}</li>}
      </ol>
    </section>
  );
}
