/** The charts of a sheet, below its grid. */
import { useLayoutEffect, useRef, useState } from "react";
import { CHART_PIXEL_RATIO, paintChart } from "./drawings/chart-painting.ts";
import type { PreviewChart } from "./protocol.ts";
import { t } from "./texts.ts";
import styles from "./workbook.module.css";

function Chart({ chart }: { readonly chart: PreviewChart }) {
  const canvas = useRef<HTMLCanvasElement>(null);
  const [isDrawn, setDrawn] = useState(true);
  useLayoutEffect(() => {
    if (canvas.current) setDrawn(paintChart(canvas.current, chart));
  }, [chart]);
  const { width, height, name } = chart;
  return (
    <canvas
      ref={canvas}
      role="img"
      aria-label={name || t.chart()}
      hidden={!isDrawn}
      width={width * CHART_PIXEL_RATIO}
      height={height * CHART_PIXEL_RATIO}
      className={styles.chart}
      style={{ width }}
    />
  );
}

export function ChartPanel({ charts }: { readonly charts: readonly PreviewChart[] }) {
  return (
    // biome-ignore lint/a11y/noNoninteractiveTabindex: it scrolls by keyboard
    <section aria-label={t.charts()} tabIndex={0} className={styles.charts}>
      {charts.map((chart, at) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: charts have no names of their own
        <Chart key={at} chart={chart} />
      ))}
    </section>
  );
}
