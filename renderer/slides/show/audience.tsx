/** The page on the audience's display: it shows what the presenter's page tells it, and sends keys back. */
import type { ReactNode } from "react";
import type { RenderSlide } from "../../../pptx-runtime/contract/index.ts";
import { AsyncMutex } from "../../../shared/index.ts";
import { api, editor, placeOf } from "../editor/index.ts";
import { useShowKeys } from "./keys.ts";
import { Projection } from "./projection.tsx";
import { Scenes } from "./scenes.ts";
import { display, displayInk, type Position } from "./screen.ts";
import styles from "./show.module.css";

export async function startAudience(): Promise<ReactNode> {
  const turns = new AsyncMutex();
  let scenes = new Scenes([]);
  let latest: Position | null = null;
  function follow(position: Position | null) {
    latest = position;
    const show = async () => {
      const scene = position && (await scenes.at(placeOf(position.slideId)));
      if (scene) display(scene, position);
    };
    turns.run(show).catch((error) => console.error("The audience could not show a slide", error));
  }
  function adopt(slides: readonly RenderSlide[]) {
    scenes.release();
    scenes = new Scenes(slides);
    editor.setState({ slides });
    follow(latest);
  }
  adopt((await api.getRenderSlides()) ?? []);
  api.onDeckChanged(({ slides }) => adopt(slides));
  api.onShowSync(follow);
  api.onShowInk(displayInk);
  const joinedAt = await api.audienceReady();
  follow(latest ?? joinedAt);
  return <AudienceView />;
}

function AudienceView() {
  useShowKeys({ go: (direction) => api.audienceNav(direction) });
  return (
    <main className={styles.show}>
      <Projection
        onClick={() => api.audienceNav("next")}
        onMediaClick={(sourceId) => api.audienceNav({ toggleMedia: sourceId })}
      />
    </main>
  );
}
