import { type SyntheticEvent, useCallback, useEffect, useRef, useState } from "react";
import { stemOf } from "../../../shared/index.ts";
import { Icon } from "../../ui-kit/index.ts";
import { usePreviewHost } from "../host.ts";
import { useLoaded } from "../reading.ts";
import type { PreviewProps } from "../source.ts";
import { type CoverAndLyrics, readCoverAndLyrics } from "./cover-and-lyrics.ts";
import { currentLineIndex, type Lyrics } from "./lyrics.ts";
import styles from "./media.module.css";
import { t } from "./texts.ts";
import { AudioTransport, type PlayerSnapshot, snapshotOf } from "./transport.tsx";

function Cover({ url }: { readonly url: string | undefined }) {
  const [failed, setFailed] = useState<string>();
  return (
    <div className={styles.cover}>
      {url && url !== failed ? (
        <img src={url} alt="" onError={() => setFailed(url)} />
      ) : (
        <Icon name="music" size={48} />
      )}
    </div>
  );
}

interface AudioPreviewProps extends PreviewProps {
  readonly src: string | undefined;
  readonly onError: () => void;
}

export function AudioPreview({ source, src, onError }: AudioPreviewProps) {
  const host = usePreviewHost();
  const [player, setPlayer] = useState<HTMLAudioElement | null>(null);
  const [snapshot, setSnapshot] = useState<PlayerSnapshot>({ currentTime: 0, duration: 0, playing: false });
  const loaded = useLoaded(useCallback((signal) => readCoverAndLyrics(host, source, signal), [host, source]));
  const { cover, lyrics }: CoverAndLyrics = loaded.status === "ok" ? loaded.value : {};
  const report = ({ currentTarget }: SyntheticEvent<HTMLMediaElement>) => setSnapshot(snapshotOf(currentTarget));
  const title = stemOf(source.name);
  return (
    <section aria-label={source.name} className={styles.audio}>
      {/* biome-ignore lint/a11y/useMediaCaption: its words, if it has any, are in the lyrics panel */}
      <audio
        ref={setPlayer}
        src={src}
        preload="metadata"
        onDurationChange={report}
        onTimeUpdate={report}
        onSeeking={report}
        onPlay={report}
        onPause={report}
        onError={onError}
      />
      <Cover url={cover} />
      <h2>{title}</h2>
      <AudioLyricsPanel title={title} currentTime={snapshot.currentTime} lyrics={lyrics} />
      {player && <AudioTransport snapshot={snapshot} player={player} />}
    </section>
  );
}

interface LyricsPanelProps {
  readonly title: string;
  readonly currentTime: number;
  readonly lyrics: Lyrics | undefined;
}

function AudioLyricsPanel({ title, currentTime, lyrics }: LyricsPanelProps) {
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
