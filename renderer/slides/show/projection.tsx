/** The slide as the audience sees it, as large as its room allows. */
import { type ComponentProps, type ReactNode, useLayoutEffect, useRef, useState } from "react";
import { useStore } from "zustand";
import type { RenderSlide, ShowMedia } from "../../../pptx-runtime/contract/index.ts";
import type { PictureRenderNode } from "../../../pptx-runtime/render/portable.ts";
import { computeAnimationStates } from "../animations/index.ts";
import { MediaMirror, MediaPlayer } from "./media.tsx";
import { SceneFilm } from "./scene-film.tsx";
import { type Position, screen } from "./screen.ts";
import styles from "./show.module.css";
import { t } from "./texts.ts";

interface ProjectionProps extends ComponentProps<"div"> {
  /** Called when a transition or a step has run to its end. */
  readonly onFinish?: (ran: Position) => void;
  /** Gets the state of videos and sounds if they are played here. Without it, they follow the presenter's. */
  readonly onMedia?: (media: ShowMedia) => void;
  readonly onMediaClick?: (sourceId: string) => void;
}

export function Projection({ onFinish, onMedia, onMediaClick, ...room }: ProjectionProps) {
  const shown = useStore(screen, (state) => state.shown);
  if (!shown) return <div className={styles.projection} {...room} />;
  const { scene, position, passage } = shown;
  const { slide, steps, index } = scene;
  const { slideId } = slide;
  const { played, playing, black, white, ended, media } = position;
  const finish = () => onFinish?.(position);
  const states = computeAnimationStates(steps, played, undefined, slide.heightPx);
  const player = (node: PictureRenderNode) => {
    const { sourceId } = node;
    const key = `${slideId}/${sourceId}`;
    const call = steps[playing ? played : -1]?.items.findLast(({ item }) => item.media && item.sourceId === sourceId);
    if (onMedia) return <MediaPlayer key={key} node={node} slideId={slideId} call={call} onChange={onMedia} />;
    const told = media?.sourceId === sourceId ? media : undefined;
    return <MediaMirror key={key} node={node} slideId={slideId} told={told} onClick={() => onMediaClick?.(sourceId)} />;
  };
  const draw = (width: number) => {
    const size = { width, pixelWidth: width * devicePixelRatio };
    return (
      <>
        <SceneFilm {...shown} {...size} onEnd={finish} />
        {!passage && (
          <div
            className={styles.overlay}
            style={{ width: slide.widthPx, height: slide.heightPx, scale: width / slide.widthPx }}
          >
            {!ended &&
              slide.nodes.map((node) =>
                node.type === "picture" && node.media && !node.decoration && !states.get(node.sourceId)?.hidden
                  ? player(node)
                  : null,
              )}
            <InkLayer slide={slide} />
          </div>
        )}
      </>
    );
  };
  return (
    <div
      className={styles.projection}
      data-testid="projection"
      data-position={`${index}/${played}`}
      aria-busy={playing || passage !== undefined}
      {...room}
    >
      <Fitted slide={slide}>{draw}</Fitted>
      {(black || ended) && (
        <div className={styles.curtain} data-testid="curtain" data-white={(black && white) || undefined}>
          {!black && t.ended()}
        </div>
      )}
    </div>
  );
}

export function Fitted({
  slide,
  children,
}: {
  readonly slide: RenderSlide;
  readonly children: (width: number) => ReactNode;
}) {
  const room = useRef<HTMLDivElement>(null);
  const [size, setSize] = useState({ width: 0, height: 0 });
  useLayoutEffect(() => {
    const observer = new ResizeObserver(([entry]) => entry && setSize(entry.contentRect));
    if (room.current) observer.observe(room.current);
    return () => observer.disconnect();
  }, []);
  const width = Math.floor(Math.min(size.width, (size.height * slide.widthPx) / slide.heightPx));
  return (
    <div ref={room} className={styles.room}>
      <div className={styles.slide} data-slide>
        {width > 0 && children(width)}
      </div>
    </div>
  );
}

function InkLayer({ slide: { widthPx, heightPx } }: { readonly slide: RenderSlide }) {
  const { strokes, laser } = useStore(screen);
  return (
    <svg className={styles.ink} viewBox={`0 0 ${widthPx} ${heightPx}`} aria-hidden="true">
      {strokes.map(({ color, points }, index) => (
        <path
          // biome-ignore lint/suspicious/noArrayIndexKey: strokes are only ever added at the end
          key={index}
          stroke={color}
          d={`M${points.map(({ x, y }) => `${x * widthPx} ${y * heightPx}`).join("L")}h0`}
        />
      ))}
      {laser && <circle cx={laser.x * widthPx} cy={laser.y * heightPx} r={5} />}
    </svg>
  );
}
