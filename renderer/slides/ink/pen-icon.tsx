import type { Pen } from "./stroke.ts";

export function PenIcon({ kind, color }: { readonly kind: Pen; readonly color: string }) {
  const width = kind === "pen" ? 24 : 26;
  return (
    <svg width={width} height={56} viewBox={`0 0 ${width} 56`} fill={`#${color}`} aria-hidden="true">
      {kind === "pen" ? (
        <>
          <path d="M5 4a2 2 0 0 1 2-2h10a2 2 0 0 1 2 2v28H5z" />
          <path d="M5 32h14l-4 13H9z" opacity={0.85} />
          <rect x={5} y={25} width={14} height={3} fill="#FFFFFF" opacity={0.9} />
          <path d="M9.5 46h5L12 54z" />
        </>
      ) : (
        <>
          <path d="M3 4a2 2 0 0 1 2-2h16a2 2 0 0 1 2 2v28H3z" />
          <path d="M3 32h20l-4 11H7z" opacity={0.8} />
          <path d="M8 44h10v5L8 54z" />
        </>
      )}
    </svg>
  );
}
