/** A page with only a preview. The address has the name of the file: `/?name=budget.xlsx&theme=dark`. */
import { createRoot } from "react-dom/client";
import { applyTheme, UiRoot } from "../../../../ui-kit/index.ts";
import { FilePreview, type PreviewHost, PreviewHostProvider } from "../../../index.ts";
import { sanitizePreviewHtml } from "../../sanitize-html.ts";
import "../../../../pages/page.css";

const query = new URLSearchParams(location.search);
const name = query.get("name") ?? "";
applyTheme(query.get("theme") === "dark" ? "dark" : "business");

const host: PreviewHost = {
  // This is the only request of a workbook's preview.
  call: async () => ({ generatedAt: 1, size: 1 }) as never,
  fetch: (_, options) => fetch(`/files/${encodeURIComponent(name)}`, options),
  copyText: async () => true,
  saveFile: () => {},
  openFile: () => {},
  openLink: () => {},
  sendMessage: async () => false,
};

// The test of this function needs a browser's parser.
Object.assign(window, { sanitizePreviewHtml });

createRoot(document.getElementById("root") ?? document.body).render(
  <UiRoot>
    <PreviewHostProvider value={host}>
      <FilePreview file={{ path: `/files/${name}`, projectPath: "/files", name }} changes="" />
    </PreviewHostProvider>
  </UiRoot>,
);
