import { useEffect, useRef, useState } from "react";
import type { PictureRenderNode } from "../../../pptx-runtime/render/portable.ts";
import { ended } from "../../../shared/index.ts";
import { api, frameStyle } from "../editor/index.ts";
import styles from "./show.module.css";
import { t } from "./texts.ts";

interface MediaProps {
  readonly node: PictureRenderNode;
  readonly slideIndex: number;
}

/** A player over a video's or a sound's picture. */
export function MediaPlayer({ node, slideIndex }: MediaProps) {
  /** Null when it can't be played. */
  const [address, setAddress] = useState<string | null>();
  /** Where it stood when its address lapsed. */
  const [resumeAt, setResumeAt] = useState<number>();
  const player = useRef<HTMLVideoElement>(null);
  // biome-ignore lint/correctness/useExhaustiveDependencies: a lapse is the reason to ask again
  useEffect(() => {
    api.getMediaData(slideIndex, node.sourceId).then(
      (media) => setAddress(media && !/^(?:https?|file):/i.test(media.dataUrl) ? media.dataUrl : null),
      () => setAddress(null),
    );
  }, [slideIndex, node.sourceId, resumeAt]);
  if (address === undefined) return null;
  const onError = () => {
    const time = player.current?.currentTime ?? 0;
    if (time === resumeAt || address?.startsWith("data:")) setAddress(null);
    else setResumeAt(time);
  };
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
          autoPlay={Boolean(resumeAt)}
          onLoadedMetadata={({ currentTarget }) => resumeAt && Object.assign(currentTarget, { currentTime: resumeAt })}
          onError={onError}
          onClick={(event) => {
            event.preventDefault();
            // A pause or the next slide cuts a start short, which is no failure; a real one comes to `onError`.
            if (event.currentTarget.paused) void ended(event.currentTarget.play());
            else event.currentTarget.pause();
          }}
        />
      )}
    </div>
  );
}
