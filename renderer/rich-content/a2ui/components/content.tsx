import { isOneOf } from "../../../../shared/index.ts";
import { VarnIcons } from "../../../ui-kit/index.ts";
import { Player } from "../../blocks/player.tsx";
import { WebFileOffer } from "../../images/web-file-offer.tsx";
import { Markdown } from "../../markdown/markdown.tsx";
import { useMedia } from "../../media.ts";
import { type NodeProps, useText } from "../surface-context.ts";
import styles from "./components.module.css";

export function Text({ node: { properties } }: NodeProps) {
  return (
    <div className={styles.text} data-hint={useText(properties.usageHint)}>
      <Markdown text={useText(properties.text)} />
    </div>
  );
}

const FITS = ["contain", "cover", "fill", "none", "scale-down"] as const;

export function Image({ node: { properties } }: NodeProps) {
  const media = useMedia(useText(properties.url));
  const alt = useText(properties.altText);
  const objectFit = isOneOf(properties.fit, FITS) ? properties.fit : "fill";
  if (media.status === "unasked") return <WebFileOffer media={media} label={alt} />;
  return media.status === "ready" ? (
    <img src={media.src} alt={alt} className={styles.image} style={{ objectFit }} referrerPolicy="no-referrer" />
  ) : (
    alt
  );
}

/** Icons that have other names in the protocol than in the kit. */
const ICON_NAMES = new Map(
  Object.entries({
    accountCircle: "user",
    arrowBack: "arrowLeft",
    arrowForward: "arrowRight",
    attachFile: "attach",
    calendarToday: "calendar",
    call: "phone",
    checkCircle: "success",
    description: "fileText",
    event: "calendar",
    favorite: "heart",
    favoriteOff: "heart",
    locationOn: "pin",
    lockOpen: "unlock",
    moreHoriz: "more",
    moreVert: "moreVertical",
    notifications: "bell",
    person: "user",
    photo: "image",
    schedule: "clock",
    starHalf: "star",
    starOff: "star",
    visibility: "eye",
    visibilityOff: "eyeOff",
  }),
);

export function Icon({ node }: NodeProps) {
  const name = useText(node.properties.name).replace(/[_-](\w)/g, (_, letter: string) => letter.toUpperCase());
  return <VarnIcons name={ICON_NAMES.get(name) ?? name} className={styles.icon} />;
}

export function Divider({ node }: NodeProps) {
  return (
    <hr className={styles.divider} aria-orientation={node.properties.axis === "vertical" ? "vertical" : undefined} />
  );
}

export function Video({ node }: NodeProps) {
  return <Player kind="video" url={useText(node.properties.url)} />;
}

export function AudioPlayer({ node: { properties } }: NodeProps) {
  return <Player kind="audio" url={useText(properties.url)} label={useText(properties.description)} />;
}
