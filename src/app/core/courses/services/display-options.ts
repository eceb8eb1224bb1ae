import { CoreTextUtils } from '@/singletons/companions';

/** What the teacher chose to show with a resource. Without a choice, everything. */
export function readDisplayOptions(serialized?: string | null): { showsIntro: boolean; showsLastModified: boolean } {
  const options: unknown = serialized ? CoreTextUtils.instance.unserialize(serialized) : undefined;
  const isOn = (name: string): boolean => {
    const value = (options as Record<string, unknown> | null | undefined)?.[name];
    return value === undefined || value === null || Number(value) !== 0;
  };
  return { showsIntro: isOn('printintro'), showsLastModified: isOn('printlastmodified') };
}
