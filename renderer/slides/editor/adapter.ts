/** The page's only way out. What the bridge gives is installed once, and can't be changed afterwards. */
import { SentSlides, type SlidesPageApi, type SlidesPageGlobals } from "../../../pptx-runtime/contract/index.ts";
import { CodedError } from "../../../shared/index.ts";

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

/** Of the page's globals, only these: whoever reads them all makes the browser create the hundreds that it had put off. */
export function installSlidesAdapter(bridge: SlidesPageGlobals | undefined): void {
  if (installed) {
    const message = "The Slides runtime is immutable for the application process lifetime.";
    throw new CodedError("SLIDES_RUNTIME_ALREADY_INITIALIZED", message);
  }
  if (!bridge?.slidesApi) {
    throw new CodedError("SLIDES_RUNTIME_NOT_INITIALIZED", "The native mode is missing its trusted slides adapter.");
  }
  const { slidesApi, slidesRuntime, slidesAttachments, slidesProjects } = bridge;
  installed = { slidesApi: withKeptSlides(slidesApi), slidesRuntime, slidesAttachments, slidesProjects };
}

/** The page keeps the slides that it has been sent, and finds them again in every list, as the same records. */
function withKeptSlides(api: SlidesPageApi): SlidesPageApi {
  const kept = new SentSlides();
  api.onSlidesSent((message) => kept.take(message));
  const complete = (value: unknown) => kept.complete(value);
  const completing = (listener: unknown) =>
    typeof listener === "function" ? (...told: unknown[]) => listener(...told.map(complete)) : listener;
  const wrapped = ([name, call]: [string, (...args: never[]) => unknown]): unknown[] => [
    name,
    (...args: unknown[]) => {
      const answer: unknown = Reflect.apply(call, undefined, args.map(completing));
      return answer instanceof Promise ? answer.then(complete) : answer;
    },
  ];
  return Object.fromEntries(Object.entries(api).map(wrapped));
}
