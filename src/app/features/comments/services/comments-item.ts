/** What is commented on. */
export interface CoreCommentsItem {
  /** "module", "user" ... */
  contextLevel: string;
  /** The number of the module, the user ... */
  instanceId: number;
  /** Whose item it is: "mod_glossary". */
  component: string;
  itemId: number;
  area?: string;
}

export function commentsItemKey({ contextLevel, instanceId, component, itemId, area }: CoreCommentsItem): string {
  return [contextLevel, instanceId, component, itemId, area ?? ''].join('/');
}

export function readCommentsItemKey(key: string): CoreCommentsItem {
  const [contextLevel, instanceId, component, itemId, area] = key.split('/');
  return { contextLevel, instanceId: Number(instanceId), component, itemId: Number(itemId), area };
}

/** As the site's functions take it. */
export function toSiteItem({ contextLevel, instanceId, component, itemId, area }: CoreCommentsItem) {
  return { contextlevel: contextLevel, instanceid: instanceId, component, itemid: itemId, area: area ?? '' };
}
