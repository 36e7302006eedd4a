/** Formats a time as YYYY-MM-DD HH:mm:ss in local time, or returns "--" if the value isn't a time. */
export function formatDateTime(value: unknown): string {
  const date = new Date(typeof value === "number" ? value : Number.NaN);
  if (Number.isNaN(date.getTime())) return "--";
  const padded = (part: number, length = 2) => String(part).padStart(length, "0");
  const day = [padded(date.getFullYear(), 4), padded(date.getMonth() + 1), padded(date.getDate())];
  return `${day.join("-")} ${[date.getHours(), date.getMinutes(), date.getSeconds()].map((part) => padded(part)).join(":")}`;
}
