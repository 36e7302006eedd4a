/** Starts and drives the built program. Tests, benchmarks and the walk through the screens all use it. */

export { hurriedClock } from "./clock.ts";
export { scriptedKeyStore, startScriptedModel } from "./models.ts";
export { Home, Program, type ProgramOptions } from "./program.ts";
export { nextEditor, nextSlidesPage, openDeck, type SlidePoint, SlidesEditor, startSlides } from "./slides.ts";
export { until } from "./waiting.ts";
export { answerDialog, compose, pickPath, pressClose, resizeWindow } from "./window.ts";
