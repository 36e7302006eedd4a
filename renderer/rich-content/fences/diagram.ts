import type { MermaidConfig } from "mermaid";
import { useEffect, useRef, useState } from "react";
import { AsyncMutex, errorMessage } from "../../../shared/index.ts";

type DiagramTheme = "light" | "dark";

const COLORS = {
  light: { surface: "#ffffff", node: "#e8f1ff", border: "#8fb8f2", group: "#f5f6f8", line: "#636b77", text: "#1f2329" },
  dark: { surface: "#1c1f24", node: "#1b2f4f", border: "#4a78b8", group: "#272b32", line: "#959da9", text: "#e8eaed" },
};
/**
 * The theme variables for colours that distinguish elements: slices of pies, branches of mind maps, and periods of
 * timelines.
 */
const PARTS = [
  "#7fb0f5",
  "#8ed1b2",
  "#f5c27a",
  "#ef9f9f",
  "#b7a5ec",
  "#82cfe0",
  "#d9c56b",
  "#e5a3cf",
  "#a9b8cc",
  "#a3cf7f",
  "#f0ab84",
  "#93a6ee",
];
const ON_PARTS = COLORS.light.text;
const FONT = '"Noto Sans SC", "PingFang SC", "Microsoft YaHei", "Segoe UI", sans-serif';

function partColors(surface: string): Record<string, string> {
  const colors = PARTS.flatMap((color, at) => [
    [`pie${at + 1}`, color],
    [`cScale${at}`, color],
    [`cScaleInv${at}`, color],
    [`cScaleLabel${at}`, ON_PARTS],
  ]);
  const pie = { pieOpacity: "1", pieStrokeColor: surface, pieOuterStrokeWidth: "0px", pieSectionTextColor: ON_PARTS };
  return { ...Object.fromEntries(colors), ...pie };
}

function buildDiagramConfig(theme: DiagramTheme): MermaidConfig {
  const { surface, node, border, group, line, text } = COLORS[theme];
  return {
    startOnLoad: false,
    securityLevel: "strict",
    suppressErrorRendering: true,
    theme: "base",
    look: "neo",
    darkMode: theme === "dark",
    fontFamily: FONT,
    maxTextSize: 50_000,
    maxEdges: 500,
    themeVariables: {
      darkMode: theme === "dark",
      fontFamily: FONT,
      fontSize: "14px",
      background: surface,
      edgeLabelBackground: surface,
      primaryColor: node,
      primaryBorderColor: border,
      primaryTextColor: text,
      secondaryColor: group,
      tertiaryColor: group,
      lineColor: line,
      textColor: text,
      useGradient: false,
      dropShadow: "none",
      ...partColors(surface),
    },
    flowchart: { curve: "rounded", nodeSpacing: 40, rankSpacing: 50, diagramPadding: 20, useMaxWidth: true },
    sequence: { useMaxWidth: true, diagramMarginX: 24, diagramMarginY: 16, actorMargin: 48, messageMargin: 32 },
  };
}

type DiagramState =
  | { readonly status: "loading" }
  | { readonly status: "ready"; readonly svg: string }
  | { readonly status: "error"; readonly error: string };

/** The library has global settings, so diagrams are rendered one after another. */
const renderer = new AsyncMutex();

async function renderDiagram(id: string, source: string, theme: DiagramTheme): Promise<DiagramState> {
  try {
    const { default: mermaid } = await import("mermaid");
    const config = buildDiagramConfig(theme);
    // The library would render a diagram with this message instead of reporting an error.
    if (source.length > (config.maxTextSize ?? 0)) throw new Error("Maximum text size in diagram exceeded");
    mermaid.initialize(config);
    return { status: "ready", svg: (await mermaid.render(id, source)).svg };
  } catch (error) {
    return { status: "error", error: errorMessage(error).split("\n")[0] ?? "" };
  }
}

/** Renders a diagram for exported documents. Undefined if the text isn't valid. */
export async function drawDiagram(source: string): Promise<string | undefined> {
  const id = `diagram-${crypto.randomUUID()}`;
  const state = await renderer.run(() => renderDiagram(id, source, "light"));
  return state.status === "ready" ? state.svg : undefined;
}

export function useDiagramSvg(source: string, theme: DiagramTheme, instanceKey: string): DiagramState {
  const [state, setState] = useState<DiagramState>({ status: "loading" });
  const renders = useRef(0);
  useEffect(() => {
    const id = `diagram-${instanceKey}-${++renders.current}`.replace(/[^\w-]/g, "");
    let isWanted = true;
    setState({ status: "loading" });
    void renderer.run(async () => {
      const outcome = isWanted && (await renderDiagram(id, source, theme));
      if (outcome && isWanted) setState(outcome);
    });
    return () => {
      isWanted = false;
    };
  }, [source, theme, instanceKey]);
  return state;
}
