import { useEffect, useRef, useState } from "react";

interface Playable {
  readonly id: string;
  readonly previewUrl?: string | undefined;
}

/** One player for all that a picker offers. It falls silent with the picker. */
export function useAudioPreview() {
  const [playingId, setPlayingId] = useState<string>();
  const player = useRef<HTMLAudioElement>(undefined);
  useEffect(
    () => () => {
      player.current?.pause();
      player.current?.removeAttribute("src");
    },
    [],
  );

  function togglePreview({ id, previewUrl }: Playable) {
    if (!previewUrl) return;
    const audio = player.current ?? new Audio();
    player.current = audio;
    audio.pause();
    if (playingId === id) return setPlayingId(undefined);
    const end = () => setPlayingId((playing) => (playing === id ? undefined : playing));
    audio.onended = end;
    audio.onerror = end;
    audio.src = previewUrl;
    setPlayingId(id);
    audio.play().catch(end);
  }
  return { playingId, togglePreview };
}
