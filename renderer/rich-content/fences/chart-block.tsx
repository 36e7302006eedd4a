import { useEffect, useMemo, useRef, useState } from "react";
import box from "../box.module.css";
import { CodeBlockWithCopy } from "../markdown/code-block.tsx";
import { t } from "../messages.ts";
import { useDarkTheme } from "../use-dark-theme.ts";
import { readChartOption } from "./chart-option.ts";

const HEIGHT = 280;

async function drawChart(element: HTMLElement, option: Record<string, unknown>, isDark: boolean, signal: AbortSignal) {
  const { init } = await import("echarts");
  if (signal.aborted) return;
  const chart = init(element, isDark ? "dark" : undefined);
  const observer = new ResizeObserver(() => chart.getWidth() !== element.clientWidth && chart.resize());
  signal.addEventListener("abort", () => {
    observer.disconnect();
    chart.dispose();
  });
  chart.setOption({ textStyle: { fontFamily: getComputedStyle(element).fontFamily }, ...option });
  observer.observe(element);
}

export function ChartFenceBlock({ source }: { readonly source: string }) {
  const [failedSource, setFailedSource] = useState<string>();
  const option = useMemo(() => (source === failedSource ? undefined : readChartOption(source)), [source, failedSource]);
  const isDark = useDarkTheme();
  const element = useRef<HTMLDivElement>(null);
  useEffect(() => {
    if (!option || !element.current) return;
    const life = new AbortController();
    drawChart(element.current, option, isDark, life.signal).catch(() => setFailedSource(source));
    return () => life.abort();
  }, [option, isDark, source]);
  if (!option) return <CodeBlockWithCopy source={source} language="echarts" />;
  return (
    <div className={box.box}>
      <div ref={element} role="img" aria-label={t.chart()} data-echarts-block="true" style={{ height: HEIGHT }} />
    </div>
  );
}
