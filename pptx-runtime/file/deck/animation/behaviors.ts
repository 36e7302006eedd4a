/** Builds the behaviours of each effect, which are the nodes that a player runs. */

import { type XmlAttributes, xmlTag } from "../../../../ooxml/index.ts";
import { ANGLE_UNITS_PER_DEGREE } from "../../../../shared/index.ts";
import { type AnimationEffect, DEFAULT_MOTION_PATH, type SlideAnimation } from "./animation.ts";
import { playingTime } from "./placement.ts";

/** Returns the id for a new `p:cTn` node. */
export type NextNodeId = () => number;

interface Subject {
  readonly animation: SlideAnimation;
  readonly dur: number;
  readonly nextId: NextNodeId;
}

type Behavior = (subject: Subject) => string;

/** Keyframe times and scales count in thousandths of a percent. */
const FULL = 100000;
const TURN = 360 * ANGLE_UNITS_PER_DEGREE;

export function startConditionXml(delay: number | "indefinite"): string {
  return xmlTag("p:stCondLst", {}, xmlTag("p:cond", { delay }));
}

function targetXml({ spid, paragraph }: SlideAnimation): string {
  const text = paragraph === undefined ? "" : xmlTag("p:txEl", {}, xmlTag("p:pRg", { st: paragraph, end: paragraph }));
  return xmlTag("p:tgtEl", {}, xmlTag("p:spTgt", { spid }, text));
}

interface CommonBehavior {
  /** The attributes of the time node. By default it lasts as long as the effect, and holds its end. */
  readonly time?: XmlAttributes;
  readonly delay?: number;
  /** The target's properties that change. */
  readonly properties?: readonly string[];
  readonly additive?: string;
}

function commonBehaviorXml({ animation, dur, nextId }: Subject, common: CommonBehavior = {}): string {
  const { time = { dur, fill: "hold" }, delay, properties = [], additive } = common;
  const node = xmlTag("p:cTn", { id: nextId(), ...time }, delay === undefined ? "" : startConditionXml(delay));
  const names = properties.map((name) => xmlTag("p:attrName", {}, name)).join("");
  return xmlTag("p:cBhvr", { additive }, node + targetXml(animation) + (names && xmlTag("p:attrNameLst", {}, names)));
}

function visibilityXml(subject: Subject, val: "visible" | "hidden", delay: number): string {
  const common = commonBehaviorXml(subject, {
    time: { dur: 1, fill: "hold" },
    delay,
    properties: ["style.visibility"],
  });
  return xmlTag("p:set", {}, common + xmlTag("p:to", {}, xmlTag("p:strVal", { val })));
}

const show: Behavior = (subject) => visibilityXml(subject, "visible", 0);
const hideAtOnce: Behavior = (subject) => visibilityXml(subject, "hidden", 0);
const hide: Behavior = (subject) => visibilityXml(subject, "hidden", subject.dur - 1);

/**
 * Animates a property. `values` has the values by time, and its keys are in ascending order if they are whole numbers.
 */
function keyframes(property: string, values: Readonly<Record<number, string>>): Behavior {
  const frames = Object.entries(values).map(([tm, val]) =>
    xmlTag("p:tav", { tm }, xmlTag("p:val", {}, xmlTag("p:strVal", { val }))),
  );
  return (subject) => {
    const common = commonBehaviorXml(subject, { properties: [property], additive: "base" });
    return xmlTag("p:anim", { calcmode: "lin", valueType: "num" }, common + xmlTag("p:tavLst", {}, frames.join("")));
  };
}

function move(property: string, from: string, to: string): Behavior {
  return keyframes(property, { 0: from, [FULL]: to });
}

function filter(transition: "in" | "out", name: string): Behavior {
  return (subject) =>
    xmlTag("p:animEffect", { transition, filter: name }, commonBehaviorXml(subject, { time: { dur: subject.dur } }));
}

function scale(from: XmlAttributes, to: XmlAttributes): Behavior {
  return (subject) =>
    xmlTag("p:animScale", {}, commonBehaviorXml(subject) + xmlTag("p:from", from) + xmlTag("p:to", to));
}

function scaleByXml(subject: Subject, by: number, time?: XmlAttributes): string {
  return xmlTag("p:animScale", {}, commonBehaviorXml(subject, { time }) + xmlTag("p:by", { x: by, y: by }));
}

const grow: Behavior = (subject) => scaleByXml(subject, 150000);
const pulse: Behavior = (subject) =>
  scaleByXml(subject, 106000, { dur: playingTime(subject.dur / 2), autoRev: 1, fill: "hold" });

function rotate(by: number): Behavior {
  return (subject) => xmlTag("p:animRot", { by }, commonBehaviorXml(subject, { properties: ["r"] }));
}

const motion: Behavior = (subject) => {
  const given = subject.animation.motionPath?.trim() || DEFAULT_MOTION_PATH;
  const path = /\bE$/.test(given) ? given : `${given} E`;
  const common = commonBehaviorXml(subject, { properties: ["ppt_x", "ppt_y"] });
  return xmlTag("p:animMotion", { origin: "layout", path, pathEditMode: "relative" }, common);
};

const OWN_SIZE = { x: FULL, y: FULL };
const SPECK = { x: 1000, y: 1000 };
const BELOW_SLIDE = "1+#ppt_h/2";
const holdX = move("ppt_x", "#ppt_x", "#ppt_x");

const BOUNCE = {
  0: "#ppt_y-0.25",
  55000: "#ppt_y",
  70000: "#ppt_y-0.08",
  85000: "#ppt_y",
  92000: "#ppt_y-0.03",
  [FULL]: "#ppt_y",
};
const TEETER = {
  0: "#ppt_r",
  12500: "#ppt_r-9",
  37500: "#ppt_r+9",
  62500: "#ppt_r-6",
  87500: "#ppt_r+3",
  [FULL]: "#ppt_r",
};

const BEHAVIORS: Readonly<Record<AnimationEffect, readonly Behavior[]>> = {
  appear: [show],
  fade: [show, filter("in", "fade")],
  flyIn: [show, holdX, move("ppt_y", BELOW_SLIDE, "#ppt_y")],
  wipe: [show, filter("in", "wipe(up)")],
  wipeDown: [show, filter("in", "wipe(down)")],
  splitIn: [show, filter("in", "split(inHorizontal)")],
  bounce: [show, keyframes("ppt_y", BOUNCE)],
  flipIn: [show, filter("in", "fade"), scale({ x: 0, y: FULL }, OWN_SIZE)],
  zoom: [show, scale({ x: 0, y: 0 }, OWN_SIZE)],
  pulse: [pulse],
  spin: [rotate(TURN)],
  grow: [grow],
  teeter: [keyframes("ppt_r", TEETER)],
  disappear: [hideAtOnce],
  fadeOut: [filter("out", "fade"), hide],
  flyOut: [holdX, move("ppt_y", "#ppt_y", BELOW_SLIDE), hide],
  wipeOut: [filter("out", "wipe(down)"), hide],
  shrink: [scale(OWN_SIZE, SPECK), rotate(-TURN / 4), hide],
  zoomOut: [scale(OWN_SIZE, SPECK), hide],
  motionPath: [motion],
};

export function effectBehaviorsXml(animation: SlideAnimation, nextId: NextNodeId): string {
  const subject = { animation, dur: playingTime(animation.durationMs), nextId };
  return BEHAVIORS[animation.effect].map((behavior) => behavior(subject)).join("");
}
