/**
 * The bridge to the main process, which is the page's only way out. It is installed once, and can't be changed
 * afterwards.
 */
import { SentSlides, type SlidesPageApi, type SlidesPageGlobals } from "../../../pptx-runtime/contract/index.ts";
import { CodedError } from "../../../shared/index.ts";
import { editor } from "./store.ts";

let installed: SlidesPageGlobals | undefined;

const refuse = () => false;

function readOnlyView<Name extends keyof SlidesPageGlobals>(name: Name): SlidesPageGlobals[Name] {
  return new Proxy({} as SlidesPageGlobals[Name], {
    get(_, member) {
      if (!installed) throw new CodedError("SLIDES_RUNTIME_NOT_INITIALIZED", "The slides adapter is not installed.");
      return Reflect.get(installed[name], member);
    },
    set: refuse,
    defineProperty: refuse,
    deleteProperty: refuse,
  });
}

export const api = readOnlyView("slidesApi");
export const runtime = readOnlyView("slidesRuntime");
export const attachments = readOnlyView("slidesAttachments");
export const projects = readOnlyView("slidesProjects");

/**
 * Installs the bridge. It reads only these of the page's globals: reading all would make the browser create the
 * hundreds that it has put off.
 */
export function installSlidesAdapter(bridge: SlidesPageGlobals | undefined): void {
  if (installed) {
    const message = "The Slides runtime is immutable for the application process lifetime.";
    throw new CodedError("SLIDES_RUNTIME_ALREADY_INITIALIZED", message);
  }
  if (!bridge?.slidesApi) {
    throw new CodedError("SLIDES_RUNTIME_NOT_INITIALIZED", "The native mode is missing its trusted slides adapter.");
  }
  const { slidesApi, slidesRuntime, slidesAttachments, slidesProjects } = bridge;
  const tellSlides = slidesTeller(slidesRuntime);
  installed = { slidesApi: withKeptSlides(slidesApi, tellSlides), slidesRuntime, slidesAttachments, slidesProjects };
}

type SlideList = readonly { readonly slideId?: string }[];

/** The list to whose indexes the next call refers. Undefined for the visible list. */
let indexedList: SlideList | undefined;

/** Makes a call whose slide indexes refer to an earlier list, since others may have moved slides in the meantime. */
export function withIndexesIn<Answer>(slides: SlideList, call: () => Answer): Answer {
  indexedList = slides;
  try {
    return call();
  } finally {
    indexedList = undefined;
  }
}

/** Returns a function that tells the bridge to which slides the indexes of the next call refer, if this has changed. */
function slidesTeller(runtime: SlidesPageGlobals["slidesRuntime"]): () => void {
  let told: readonly string[] = [];
  let last: SlideList = editor.getState().slides;
  return () => {
    const slides = indexedList ?? editor.getState().slides;
    if (slides === last) return;
    last = slides;
    const slideIds = slides.map(({ slideId = "none" }) => slideId);
    if (slideIds.length === told.length && slideIds.every((id, place) => id === told[place])) return;
    told = slideIds;
    runtime.showSlides(slideIds);
  };
}

/**
 * Makes the page keep the slides that were sent to it. Later lists only refer to unchanged slides, and get the same
 * records again. Before each call, `tellSlides` says to which slides the indexes in its arguments refer.
 */
function withKeptSlides(api: SlidesPageApi, tellSlides: () => void): SlidesPageApi {
  const kept = new SentSlides();
  api.onSlidesSent((message) => kept.take(message));
  const complete = (value: unknown) => kept.complete(value);
  const completing = (listener: unknown) =>
    typeof listener === "function" ? (...told: unknown[]) => listener(...told.map(complete)) : listener;
  const wrapped = ([name, call]: [string, (...args: never[]) => unknown]): unknown[] => [
    name,
    (...args: unknown[]) => {
      tellSlides();
      const answer: unknown = Reflect.apply(call, undefined, args.map(completing));
      return answer instanceof Promise ? answer.then(complete) : answer;
    },
  ];
  return Object.fromEntries(Object.entries(api).map(wrapped));
}
