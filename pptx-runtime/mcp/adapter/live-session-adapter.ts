import { compact } from "../../../shared/index.ts";
import * as issue from "./issue.ts";
import * as reads from "./reads.ts";
import { type Adapter, type AdapterOptions, DEFAULT_TIMING } from "./records.ts";
import * as release from "./release.ts";
import * as runs from "./runs.ts";
import * as writes from "./writes.ts";

/**
 * The one way by which agents reach the workspace. Each method is the function of the same name in the module of its
 * concern, less that function's first argument.
 */
export class LiveMcpSessionAdapter {
  readonly #adapter: Adapter;

  constructor(options: AdapterOptions) {
    this.#adapter = {
      ...DEFAULT_TIMING,
      ...compact(options),
      bindings: new Map(),
      creations: new Map(),
      capabilities: new Map(),
      removalListeners: new Set(),
    };
  }

  // Bindings and capabilities
  readonly bindExactSession = this.#bind(issue.bindExactSession);
  readonly renewExactSession = this.#bind(issue.renewExactSession);
  readonly touch = this.#bind(issue.touch);
  readonly pinBinding = this.#bind(issue.pinBinding);
  readonly unpinBinding = this.#bind(release.unpinBinding);
  readonly revoke = this.#bind(release.revoke);
  readonly releaseBinding = this.#bind(release.releaseBinding);
  readonly onBindingRemoved = this.#bind(release.onBindingRemoved);
  readonly dispose = this.#bind(release.dispose);

  // Reading
  readonly requestScope = this.#bind(reads.requestScope);
  readonly documentId = this.#bind(reads.documentId);
  readonly read = this.#bind(reads.read);
  readonly readSlideState = this.#bind(reads.readSlideState);
  readonly readPage = this.#bind(reads.readPage);
  readonly takeOverTyping = this.#bind(reads.takeOverTyping);
  readonly suggestFontSize = this.#bind(reads.suggestFontSize);
  readonly missingFonts = this.#bind(reads.missingFonts);
  readonly noteTextsRead = this.#bind(reads.noteTextsRead);
  readonly describeUnknownTexts = this.#bind(reads.describeUnknownTexts);
  readonly describeChangedPages = this.#bind(reads.describeChangedPages);
  readonly rememberTexts = this.#bind(reads.rememberTexts);
  readonly recallTexts = this.#bind(reads.recallTexts);
  readonly readTemplateStructure = this.#bind(reads.readTemplateStructure);
  readonly readTemplateTexts = this.#bind(reads.readTemplateTexts);
  readonly readPageTemplate = this.#bind(reads.readPageTemplate);
  readonly readThemeColors = this.#bind(reads.readThemeColors);
  readonly copyElements = this.#bind(reads.copyElements);
  readonly listSnapshots = this.#bind(reads.listSnapshots);

  // Writing
  readonly mutate = this.#bind(writes.mutate);
  readonly mutateScript = this.#bind(writes.mutateScript);
  readonly undo = this.#bind(writes.undo);
  readonly redo = this.#bind(writes.redo);
  readonly restoreSnapshot = this.#bind(writes.restoreSnapshot);
  readonly save = this.#bind(writes.save);

  // Runs
  readonly beginRun = this.#bind(runs.beginRun);
  readonly commitRun = this.#bind(runs.commitRun);
  readonly cancelRun = this.#bind(runs.cancelRun);

  #bind<Args extends unknown[], Result>(operation: (adapter: Adapter, ...args: Args) => Result) {
    return (...args: Args): Result => operation(this.#adapter, ...args);
  }
}
