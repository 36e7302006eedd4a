import { CSPProvider } from "@base-ui/react/csp-provider";
import { Tooltip } from "@base-ui/react/tooltip";
import { type ReactNode, useEffect, useSyncExternalStore } from "react";
import { watchFocus } from "./focus.ts";
import { currentLanguage, onLanguageChange } from "./messages.ts";
import { DialogHost } from "./overlays/dialog-host.tsx";
import { ToastHost, type ToastPlace } from "./overlays/toast.tsx";

interface UiRootProps {
  readonly toastPlace?: ToastPlace;
  readonly children: ReactNode;
}

/**
 * The root of a page. It renders everything again when the language changes, so that texts don't need a subscription.
 */
export function UiRoot({ toastPlace = "bottom", children }: UiRootProps) {
  const language = useSyncExternalStore(onLanguageChange, currentLanguage);
  useEffect(watchFocus, []);
  useEffect(() => {
    document.documentElement.lang = language === "zh" ? "zh-CN" : "en";
  }, [language]);
  return (
    <CSPProvider disableStyleElements>
      <Tooltip.Provider key={language} delay={500}>
        <ToastHost place={toastPlace} />
        {children}
        <DialogHost />
      </Tooltip.Provider>
    </CSPProvider>
  );
}
