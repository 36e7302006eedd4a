/** Plans the slide ops that turn a template, which has one page for each role, into the pages of a deck. */

import type { OpRecord } from "../../ops/index.ts";
import { GuidedError } from "../../ops/index.ts";
import { PageOrder } from "./page-order.ts";
import { CONTENT_ROLE, type ShellExpectation } from "./page-plan.ts";

export interface Template {
  readonly templatePageCount: number;
  /** The index of each role's page. */
  readonly rolePages: Readonly<Record<string, number>>;
}

interface StructurePlan {
  readonly ops: OpRecord[];
  readonly pageCount: number;
  /** The roles that the template has no page for, once for each time they were needed. */
  readonly fellBackRoles: string[];
}

interface ShellRequest extends Template, ShellExpectation {
  /** The roles of the body pages. All are "content" if the list is absent or empty. */
  readonly bodyRoles?: readonly string[];
  /** How many body pages a shell that was prepared earlier has. */
  readonly existingBodyCount?: number;
  readonly existingBodyRoles?: readonly string[];
}

interface ShellPlan extends StructurePlan {
  /** The index of the first body page. */
  readonly bodyStart: number;
  readonly bodyRoles: string[];
}

/** Plans a deck with one page for each entry of the plan. */
export function planDeckStructure({
  roles,
  ...template
}: Template & { readonly roles: readonly string[] }): StructurePlan {
  const order = new PageOrder(template.templatePageCount);
  const copies = roles.map((role) => {
    const source = order.originals[sourceIndex(template, role) ?? 0];
    if (!source) throw new GuidedError(`角色 ${role} 的母版页下标越界`);
    return order.copy(source);
  });
  order.replaceOriginals(copies);
  return { ops: order.ops, pageCount: order.pageCount, fellBackRoles: rolesWithoutPage(template, roles) };
}

/** Plans a shell, which consists of a cover, body pages and an ending, or adds body pages to an existing shell. */
export function planShell(request: ShellRequest): ShellPlan {
  const { bodyRoles: given, bodyCount, existingBodyCount = 0 } = request;
  const bodyRoles = rolesOf(given?.length ? given : undefined, bodyCount, ["bodyRoles", "bodyCount"]);
  const plan =
    existingBodyCount > 0 ? extendShell(request, bodyRoles, existingBodyCount) : freshShell(request, bodyRoles);
  return { ...plan, bodyStart: Number(request.includeCover), bodyRoles };
}

function freshShell(request: ShellRequest, bodyRoles: readonly string[]): StructurePlan {
  const order = new PageOrder(request.templatePageCount);
  const create = (role: string) => {
    const source = order.originals[sourceIndex(request, role) ?? -1];
    if (source) return order.copy(source);
    if (order.pageCount > 0) return order.addBlankAfterFirst();
    throw new GuidedError(`正文第 ${bodyRoles.indexOf(role) + 1} 页无法从角色 ${role} 的母版页复制`);
  };
  const cover = request.includeCover ? ["cover"] : [];
  const ending = request.includeEnding ? ["closing"] : [];
  const bodies = bodyRoles.map(create);
  order.replaceOriginals([...cover.map(create), ...bodies, ...ending.map(create)]);
  return {
    ops: order.ops,
    pageCount: order.pageCount,
    fellBackRoles: rolesWithoutPage(request, [...bodyRoles, ...cover, ...ending]),
  };
}

/** The template's pages are deleted by now, so new body pages are copies of existing ones. */
function extendShell(request: ShellRequest, bodyRoles: readonly string[], existingCount: number): StructurePlan {
  const existingRoles = rolesOf(request.existingBodyRoles, existingCount, ["existingBodyRoles", "existingBodyCount"]);
  const bodyStart = Number(request.includeCover);
  const order = new PageOrder(bodyStart + existingCount + Number(request.includeEnding));
  const added = bodyRoles.slice(existingCount);
  for (const [place, role] of added.entries()) {
    const index = bodyStart + (existingRoles.includes(role) ? existingRoles.indexOf(role) : existingCount - 1);
    const source = order.originals[index];
    if (!source) throw new GuidedError(`正文第 ${existingCount + place + 1} 页无法从下标 ${index} 复制`);
    order.move(order.copy(source), bodyStart + existingCount + place);
  }
  const fellBackRoles = added.filter((role) => rolePage(request, role) === undefined && !existingRoles.includes(role));
  return { ops: order.ops, pageCount: order.pageCount, fellBackRoles };
}

function rolesOf(
  given: readonly string[] | undefined,
  count: number,
  [rolesName, countName]: [string, string],
): string[] {
  if (given && given.length !== count)
    throw new GuidedError(`${rolesName} 长度 ${given.length} ≠ ${countName} ${count}`);
  return Array.from({ length: count }, (_, index) => given?.[index] ?? CONTENT_ROLE);
}

/**
 * The index of a role's page. The agent names the roles, and one such as "constructor" must not find an inherited
 * property.
 */
function rolePage({ rolePages }: Template, role: string): number | undefined {
  return Object.hasOwn(rolePages, role) ? rolePages[role] : undefined;
}

/** The index of a role's template page, or else that of the page for ordinary content. */
export function sourceIndex(template: Template, role: string): number | undefined {
  return rolePage(template, role) ?? rolePage(template, CONTENT_ROLE);
}

function rolesWithoutPage(template: Template, roles: readonly string[]): string[] {
  return roles.filter((role) => role !== CONTENT_ROLE && rolePage(template, role) === undefined);
}
