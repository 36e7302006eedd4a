/** Tells people about events and problems: in toasts, on the page, and through the system. */
export { AlertBar } from "./alert-bar.tsx";
export { CopyButton, copyOrSayWhyNot } from "./copy-button.tsx";
export { describeError, ErrorText, reportErrorToast, TechnicalDetail } from "./error-toast.tsx";
export { notifyAuthorizationRequest, notifyQuestionRequest } from "./interaction-notices.ts";
export { type Notice, notifyUser, requestDesktopNotice } from "./system-notices.ts";
