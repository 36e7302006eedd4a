import type { ExtraProps } from "hast-util-to-jsx-runtime";
import { type ComponentProps, createContext, useContext } from "react";
import { CitationSourceSchema, inferencePagePath, type ReportCitations } from "../../../../shared/reports/index.ts";
import { decodeAddress, Link } from "../../../rich-content/index.ts";
import { Icon, Popover } from "../../../ui-kit/index.ts";
import { usePreviewHost } from "../../host.ts";
import { usePreviewSession } from "../../session.ts";
import styles from "../markdown.module.css";
import { t } from "../texts.ts";
import { CITATION_PREFIX, INFERENCE_PREFIX } from "./links.ts";

export const CitationsProvider = createContext<ReportCitations | undefined>(undefined);

function SourceCard({ id, close }: { readonly id: number; readonly close: () => void }) {
  const record = useContext(CitationsProvider);
  const url = record?.citation_anchors.find((anchor) => anchor.id === id)?.url ?? "";
  const entry = record?.citations.map((one) => CitationSourceSchema.safeParse(one).data).find((one) => one?.id === id);
  const origin = entry?.source || (URL.canParse(url) && new URL(url).host);
  return (
    <>
      {origin && <span className={styles.origin}>{origin}</span>}
      <strong onClickCapture={close}>
        <Link href={url}>{entry?.title || url}</Link>
      </strong>
      {entry?.snippet && <blockquote>{entry.snippet}</blockquote>}
    </>
  );
}

type LinkProps = ComponentProps<"a"> & ExtraProps;

function InferenceLink({ id, node, children }: LinkProps & { readonly id: string }) {
  const { openFile } = usePreviewHost();
  const { file } = usePreviewSession();
  return (
    <a
      href={INFERENCE_PREFIX + id}
      title={t.showInference()}
      data-link="quiet"
      onAuxClick={(click) => click.preventDefault()}
      onClick={(click) => {
        click.preventDefault();
        openFile(inferencePagePath(file.path, id));
      }}
    >
      <span className={styles.inferred}>{children}</span>
      <span className={styles.inferenceMark}>
        {node?.properties.dataDeepresearchInferenceTrailingPunctuation}
        <Icon name="workflow" size={14} />
      </span>
    </a>
  );
}

export function ReportLink({ node, href = "", children, ...rest }: LinkProps) {
  const inferenceId = href.startsWith(INFERENCE_PREFIX) && /^\d+$/.exec(href.slice(INFERENCE_PREFIX.length))?.[0];
  if (inferenceId)
    return (
      <InferenceLink id={inferenceId} node={node}>
        {children}
      </InferenceLink>
    );
  if (href.startsWith(CITATION_PREFIX)) {
    const marks = Object.fromEntries(Object.entries(rest).filter(([name]) => name.startsWith("data-")));
    const trigger = (
      <button type="button" data-link className={styles.citation} {...marks}>
        {children}
      </button>
    );
    return (
      <Popover label={t.citation()} trigger={trigger} align="center" className={styles.source}>
        {(close) => <SourceCard id={Number(href.slice(CITATION_PREFIX.length))} close={close} />}
      </Popover>
    );
  }
  const toHeading = href.startsWith("#") && !href.startsWith("#user-content-");
  return (
    <Link {...rest} href={toHeading ? decodeAddress(href).toLowerCase() : href}>
      {children}
    </Link>
  );
}
