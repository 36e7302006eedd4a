/**
 * Videos and sounds. The presenter's page plays them, and the audience's page shows the same videos without their
 * sound.
 */
import { type FocusEvent, useEffect, useEffectEvent, useRef, useState } from "react";
import type { AnimationItem, ShowMedia } from "../../../pptx-runtime/contract/index.ts";
import type { PictureRenderNode } from "../../../pptx-runtime/render/portable.ts";
import { ended } from "../../../shared/index.ts";
import type { AnimationStep } from "../animations/index.ts";
import { api, askSlide, frameStyle } from "../editor/index.ts";
import styles from "./show.module.css";
import { t } from "./texts.ts";

interface MediaProps {
  readonly node: PictureRenderNode;
  readonly slideId: string | undefined;
}

/** The maximum lag between the two displays that people don't notice. */
const MAX_LAG_S = 0.3;

interface PlayerProps extends MediaProps {
  /** The action of the current step for this player. */
  readonly call: AnimationStep["items"][number] | undefined;
  onChange(media: ShowMedia): void;
}

/** A player over a video's or a sound's picture. */
export function MediaPlayer({ node, slideId, call, onChange }: PlayerProps) {
  const { sourceId } = node;
  const { address, resumeAt, player, onError } = useMedia(node, slideId);
  const [playsWhenReady, setPlaysWhenReady] = useState(false);
  const toggle = () => {
    const media = player.current;
    // `play` fails when a pause or the next slide interrupts it, which is no fault. Real faults go to `onError`.
    if (media?.paused) void ended(media.play());
    else media?.pause();
  };
  useEffect(() => {
    if (!call) return;
    let isDue = true;
    const obey = () => {
      const media = player.current;
      if (isDue && !media) setPlaysWhenReady(call.item.media === "play");
      else if (isDue && media) obeyCall(media, call.item.media);
      isDue = false;
    };
    const timer = setTimeout(obey, call.startMs);
    // If the presenter goes on before the step's time has come, the player obeys at once.
    return () => {
      clearTimeout(timer);
      obey();
    };
  }, [call, player]);
  const onWish = useEffectEvent((wished: string) => wished === sourceId && toggle());
  useEffect(() => api.onAudienceNav((wish) => typeof wish === "object" && onWish(wish.toggleMedia)), []);
  const report = () => {
    const media = player.current;
    if (!media) return;
    const rate = media.paused ? 0 : media.playbackRate;
    onChange({ sourceId, time: media.currentTime, at: Date.now(), rate });
  };
  if (address === undefined) return null;
  return (
    <div className={styles.media} style={frameStyle(node.box)} data-kind={node.media}>
      {address === null ? (
        <p>{t.cannotPlay()}</p>
      ) : (
        // biome-ignore lint/a11y/useMediaCaption: a deck's media has no captions to offer
        <video
          ref={player}
          src={address}
          poster={node.media === "video" ? node.dataUrl : undefined}
          controls
          controlsList="nodownload nofullscreen noremoteplayback"
          disablePictureInPicture
          autoPlay={playsWhenReady || Boolean(resumeAt)}
          onLoadedMetadata={({ currentTarget }) => resumeAt && Object.assign(currentTarget, { currentTime: resumeAt })}
          onError={onError}
          onPlaying={report}
          onPause={report}
          onSeeked={report}
          onRateChange={report}
          onFocus={leaveKeysToShow}
          onClick={(event) => {
            event.preventDefault();
            toggle();
          }}
        />
      )}
    </div>
  );
}

/**
 * Removes the focus after a click. With the focus, the browser's controls would take all keys of the show, which is
 * only wanted if they were reached by the keyboard.
 */
function leaveKeysToShow({ currentTarget }: FocusEvent<HTMLVideoElement>): void {
  if (!currentTarget.matches(":focus-visible")) currentTarget.blur();
}

function obeyCall(media: HTMLMediaElement, call: AnimationItem["media"]): void {
  if (call !== "pause") media.currentTime = 0;
  // `play` fails when a pause or the next slide interrupts it, which is no fault.
  if (call === "play" || (call === "pause" && media.paused)) void ended(media.play());
  else media.pause();
}

interface MirrorProps extends MediaProps {
  readonly told: ShowMedia | undefined;
  onClick(): void;
}

/** Shows a video to the audience as the presenter's page plays it. Of a sound, the slide shows the picture. */
export function MediaMirror({ node, slideId, told, onClick }: MirrorProps) {
  const { address, player, onError } = useMedia(node, slideId);
  const follow = () => {
    const media = player.current;
    if (!media || !told) return;
    const { time, at, rate } = told;
    const now = time + (rate * (Date.now() - at)) / 1000;
    if (Math.abs(media.currentTime - now) > MAX_LAG_S || rate === 0) media.currentTime = now;
    if (rate === 0) return media.pause();
    media.playbackRate = rate;
    if (now < media.duration) void ended(media.play());
  };
  const onTold = useEffectEvent(follow);
  // biome-ignore lint/correctness/useExhaustiveDependencies: news of it is the reason to follow
  useEffect(onTold, [told]);
  if (!address) return null;
  return (
    <div className={styles.media} style={frameStyle(node.box)} data-kind={node.media}>
      <video
        ref={player}
        src={address}
        poster={node.media === "video" ? node.dataUrl : undefined}
        hidden={node.media === "audio"}
        muted
        disablePictureInPicture
        onLoadedMetadata={follow}
        onError={onError}
        onClick={(event) => {
          event.stopPropagation();
          onClick();
        }}
      />
    </div>
  );
}

function useMedia({ sourceId }: PictureRenderNode, slideId: string | undefined) {
  /** The address of the media. Null if it can't be played. */
  const [address, setAddress] = useState<string | null>();
  /** The time at which the media was playing when its address expired. */
  const [resumeAt, setResumeAt] = useState<number>();
  const player = useRef<HTMLVideoElement>(null);
  // biome-ignore lint/correctness/useExhaustiveDependencies: a lapse is the reason to ask again
  useEffect(() => {
    askSlide(slideId, (slideIndex) => api.getMediaData(slideIndex, sourceId)).then(
      (media) => setAddress(media && !/^(?:https?|file):/i.test(media.dataUrl) ? media.dataUrl : null),
      () => setAddress(null),
    );
  }, [slideId, sourceId, resumeAt]);
  const onError = () => {
    const time = player.current?.currentTime ?? 0;
    if (time === resumeAt || address?.startsWith("data:")) setAddress(null);
    else setResumeAt(time);
  };
  return { address, resumeAt, player, onError };
}
