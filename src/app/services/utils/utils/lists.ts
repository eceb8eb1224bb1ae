import { CoreLogger } from '@/singletons/logger';

const logger = CoreLogger.getInstance('CoreUtilsProvider');

type AnyRecord = Record<string, unknown>;

function fieldOf(entry: unknown, name?: string): unknown {
  return name ? (entry as AnyRecord)[name] : entry;
}

/** The entries by the value of one of their fields, or by themselves. A later entry replaces an earlier one. */
export function arrayToObject<T>(
  array: readonly T[],
  propertyName?: string,
  result: Record<string, T> = {},
): Record<string, T> {
  for (const entry of array) {
    result[String(fieldOf(entry, propertyName))] = entry;
  }
  return result;
}

export function objectToArray<T>(object: Record<string, T>): T[] {
  return Object.values(object);
}

/** The entries without later duplicates, told apart by the text of a field, or of themselves. */
export function uniqueArray<T>(array: readonly T[], key?: string): T[] {
  const seen = new Set<string>();
  return array.filter((entry) => {
    const value = String(fieldOf(entry, key));
    return seen.has(value) ? false : seen.add(value);
  });
}

export function mergeArraysWithoutDuplicates<T>(array1: readonly T[], array2: readonly T[], key?: string): T[] {
  return uniqueArray([...array1, ...array2], key);
}

// A pattern with the flag "g" would remember its place from one text to the next.
function finds(regex: RegExp, text: string): boolean {
  return text.search(regex) !== -1;
}

export function filterByRegexp(texts: readonly string[] | undefined, regex: RegExp): string[] {
  return texts?.filter((text) => finds(regex, text)) ?? [];
}

export function indexOfRegexp(texts: readonly string[] | undefined, regex: RegExp): number {
  return texts?.findIndex((text) => finds(regex, text)) ?? -1;
}

export type TreeNode<T> = T & { children: TreeNode<T>[] };

/**
 * A tree from a flat list in which each parent stands before its children. The nodes themselves are changed. What lies
 * deeper than `maxDepth` hangs flat at the last level.
 */
export function formatTree<T extends object>(
  list: readonly T[],
  parentFieldName = 'parent',
  idFieldName = 'id',
  rootParentId: unknown = 0,
  maxDepth = 5,
): TreeNode<T>[] {
  const tree: TreeNode<T>[] = [];
  const placed = new Map<string, { node: TreeNode<T>; depth: number }>();
  const parentOf = (node: object): string => String((node as AnyRecord)[parentFieldName]);

  for (const entry of list) {
    const node = Object.assign(entry, { children: [] as TreeNode<T>[] });
    const id = (node as AnyRecord)[idFieldName];
    if (!id || !(node as AnyRecord)[parentFieldName]) {
      logger.error(`Node with incorrect ${idFieldName}:${id} or ${parentFieldName}:${parentOf(node)}`);
    }

    if (parentOf(node) === String(rootParentId)) {
      tree.push(node);
      placed.set(String(id), { node, depth: 1 });
      continue;
    }

    const parent = placed.get(parentOf(node));
    if (!parent) {
      logger.error(`Node parent ${parentOf(node)} not found on formatTree`);
      continue;
    }
    if (parent.depth < maxDepth) {
      parent.node.children.push(node);
      placed.set(String(id), { node, depth: parent.depth + 1 });
      continue;
    }

    const grandparent = placed.get(parentOf(parent.node));
    if (!grandparent) {
      logger.error(`Node parent ${parentOf(parent.node)} not found on formatTree`);
      continue;
    }
    grandparent.node.children.push(node);
    (node as AnyRecord)[parentFieldName] = (grandparent.node as AnyRecord)[idFieldName];
    placed.set(String(id), { node, depth: maxDepth });
  }

  return tree;
}

export interface CoreMenuItem {
  label: string;
  value: number;
}

/** The pieces of a text as a menu, numbered from 1; a default entry goes first. */
export function makeMenuFromList(
  list: string,
  defaultLabel?: string,
  separator = ',',
  defaultValue?: number,
): CoreMenuItem[] {
  const items = list.split(separator).map((label, index) => ({ label: label.trim(), value: index + 1 }));
  return defaultLabel ? [{ label: defaultLabel, value: defaultValue || 0 }, ...items] : items;
}
