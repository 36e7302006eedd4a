import { afterEach, expect, test, vi } from "vitest";
import { playSpriteWhileVisible } from "./sprite.ts";
import { watchVisibility } from "./visibility.ts";

afterEach(() => void vi.unstubAllGlobals());

function installObserver() {
  const made: Observer[] = [];
  class Observer {
    readonly observe = vi.fn();
    readonly unobserve = vi.fn();
    readonly disconnect = vi.fn();
    constructor(private readonly hear: (reports: object[], from: Observer) => void) {
      made.push(this);
    }
    report(target: object, isIntersecting: boolean, time = performance.now()) {
      this.hear([{ target, isIntersecting, time }], this);
    }
  }
  vi.stubGlobal("IntersectionObserver", Observer);
  return made;
}

test("watchers are only notified of changes, and not of those from an earlier watch", () => {
  const observers = installObserver();
  const element = {} as Element;
  const heard: string[] = [];
  const watch = (name: string) => watchVisibility(element, (isVisible) => heard.push(`${name} ${isVisible}`));
  const first = watch("first");
  observers[0]?.report(element, true);
  observers[0]?.report(element, true);
  const second = watch("second");
  first();
  first();
  observers[0]?.report(element, false);
  second();
  expect(observers[0]?.disconnect).toHaveBeenCalledOnce();

  const third = watch("third");
  observers[0]?.report(element, true);
  observers[1]?.report(element, true, -1);
  observers[1]?.report(element, false);
  third();
  expect(heard).toEqual(["first true", "second true", "second false", "third false"]);
});

test("a sprite only runs while it is visible, and not after it was stopped", () => {
  const observers = installObserver();
  const calls: string[] = [];
  const note = (name: string) => () => void calls.push(name);
  const animation = { pause: note("pause"), play: note("play"), cancel: note("cancel") };
  const element = { animate: () => animation } as unknown as Element;
  const stop = playSpriteWhileVisible(element, [], 30);
  observers[0]?.report(element, true);
  observers[0]?.report(element, false);
  stop?.();
  observers[0]?.report(element, true);
  expect(calls).toEqual(["pause", "play", "cancel", "cancel"]);
});
