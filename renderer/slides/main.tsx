/** The slides page: the editor, or the audience's view of a show. */
import { createRoot } from "react-dom/client";
import { UiRoot } from "../ui-kit/index.ts";
import { startPage } from "./start/start-page.tsx";

const root = createRoot(document.getElementById("root") ?? document.body);
root.render(<UiRoot>{await startPage()}</UiRoot>);
