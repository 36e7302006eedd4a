/** The page of the small window in which the desktop pet lives. */
import { createRoot } from "react-dom/client";
import { applyTheme, UiRoot } from "../renderer/ui-kit/index.ts";
import { PetPage } from "./pet-page.tsx";

// The pet always has the dark theme, like the bar above its page.
applyTheme("dark");
createRoot(document.getElementById("root") ?? document.body).render(
  <UiRoot>
    <PetPage />
  </UiRoot>,
);
