import { useId } from "react";
import { Arriving } from "../arriving.tsx";
import box from "../box.module.css";
import { CodeBlockWithCopy } from "../markdown/code-block.tsx";
import { t } from "../texts.ts";
import { useDarkTheme } from "../use-dark-theme.ts";
import { useDiagramSvg } from "./diagram.ts";
import { SvgFrame } from "./svg-block.tsx";
import { diagramFrameSize } from "./svg-frame.ts";

export function DiagramBlock({ source }: { readonly source: string }) {
  const state = useDiagramSvg(source, useDarkTheme() ? "dark" : "light", useId());
  if (state.status === "loading") return <Arriving />;
  if (state.status === "error") {
    return (
      <div>
        <CodeBlockWithCopy source={source} language="mermaid" />
        <p className={box.remark}>{t.diagramFailed({ reason: state.error })}</p>
      </div>
    );
  }
  return (
    <div className={box.box}>
      <SvgFrame svg={state.svg} size={diagramFrameSize(state.svg)} title={t.diagram()} />
    </div>
  );
}
