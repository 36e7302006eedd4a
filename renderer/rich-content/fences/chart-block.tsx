import { useEffect, useMemo, useRef, useState } from "react";
import box from "../box.module.css";
import { useHost } from "../host.ts";
import { CodeBlockWithCopy } from "../markdown/code-block.tsx";
import { t } from "../texts.ts";
import { useDarkTheme } from "../use-dark-theme.ts";
import { readChartOption } from "./chart-option.ts";

const HEIGHT = 280;

interface Look {
  readonly isDark: boolean;
  readonly isStill: boolean;
}

async function drawChart(
  element: HTMLElement,
  option: Record<string, unknown>,
  { isDark, isStill }: Look,
  signal: AbortSignal,
) {
  const { init } = await import("echarts");
  if (signal.aborted) return;
  const chart = init(element, isDark ? "dark" : undefined, { renderer: isStill ? "svg" : "canvas" });
  const observer = new ResizeObserver(() => chart.getWidth() !== element.clientWidth && chart.resize());
  signal.addEventListener("abort", () => {
    observer.disconnect();
    chart.dispose();
  });
  // Quotation marks would end the attribute into which the library writes the font.
  const fontFamily = getComputedStyle(element).fontFamily.replaceAll('"', "");
  chart.setOption({ textStyle: { fontFamily }, ...option, ...(isStill && { animation: false }) });
  observer.observe(element);
}

export function ChartFenceBlock({ source }: { readonly source: string }) {
  const [failedSource, setFailedSource] = useState<string>();
  const option = useMemo(() => (source === failedSource ? undefined : readChartOption(source)), [source, failedSource]);
  const isDark = useDarkTheme();
  const { isStill = false } = useHost();
  const element = useRef<HTMLDivElement>(null);
  useEffect(() => {
    if (!option || !element.current) return;
    const life = new AbortController();
    drawChart(element.current, option, { isDark, isStill }, life.signal).catch(() => setFailedSource(source));
    return () => life.abort();
  }, [option, isDark, isStill, source]);
  if (!option) return <CodeBlockWithCopy source={source} language="echarts" />;
  return (
    <div className={box.box}>
      <div ref={element} role="img" aria-label={t.chart()} data-echarts-block="true" style={{ height: HEIGHT }} />
    </div>
  );
}
