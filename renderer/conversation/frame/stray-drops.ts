const FILE_TYPES = ["Files", "application/x-moz-file", "public.file-url"];

function refuse(event: DragEvent): void {
  const { dataTransfer } = event;
  if (event.defaultPrevented || !dataTransfer) return;
  if (dataTransfer.files.length === 0 && !dataTransfer.types.some((type) => FILE_TYPES.includes(type))) return;
  event.preventDefault();
  dataTransfer.dropEffect = "none";
}

/** A file dropped where nothing takes it would be opened by the browser, in place of the page. */
export function refuseStrayDrops(): () => void {
  window.addEventListener("dragover", refuse);
  window.addEventListener("drop", refuse);
  return () => {
    window.removeEventListener("dragover", refuse);
    window.removeEventListener("drop", refuse);
  };
}
