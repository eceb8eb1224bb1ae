/** All tags of the school. Their numbers count from 1 in this order. */
export const TAGS = ['crabs', 'rock pools', 'boats', 'weather', 'Nachhaltigkeit', 'first aid', 'photography'] as const;

export type TagName = (typeof TAGS)[number];

/** Their numbers count from 1 too. */
export const COLLECTIONS = ['Default collection', 'Skills'] as const;

const SKILLS: readonly TagName[] = ['first aid', 'photography'];

/** The number of the collection that a tag is in. */
export function collectionOf(name: TagName): number {
  return SKILLS.includes(name) ? 2 : 1;
}

/** The tags of one thing, which stands in the given place. */
export function tagRecords(names: readonly TagName[], contextId: number) {
  return names.map((rawname, index) => ({
    id: TAGS.indexOf(rawname) + 1,
    name: rawname.toLowerCase(),
    rawname,
    isstandard: false,
    tagcollid: collectionOf(rawname),
    taginstanceid: contextId * 100 + index,
    taginstancecontextid: contextId,
    itemid: 0,
    ordering: index,
    flag: 0,
  }));
}
