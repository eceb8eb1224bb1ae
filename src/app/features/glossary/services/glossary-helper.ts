import { Injectable } from '@angular/core';
import { CoreFileUploader, CoreFileUploaderFile } from '@/services/file-uploader';
import { ReadingStrategy } from '@/services/sites/reading-strategy';
import { ignoreErrors } from '@/services/utils/utils/promises';
import { CoreTextUtils } from '@/singletons/companions';
import { makeSingleton } from '@/singletons/singleton';
import { AddonModGlossary, AddonModGlossaryPlace } from './glossary';
import { AddonModGlossaryOffline, AddonModGlossaryStoredEntry, GLOSSARY_OUTBOX } from './glossary-offline';

/** The text and the files of an entry in its form. */
interface Written {
  concept: string;
  definition: string;
  options: object;
  files: readonly CoreFileUploaderFile[];
}

/** Rules of the form of an entry. */
@Injectable({ providedIn: 'root' })
export class AddonModGlossaryHelperProvider {
  /** The attachments of an entry that the site doesn't have. */
  getStoredFiles(entry: AddonModGlossaryStoredEntry, siteId?: string): Promise<CoreFileUploaderFile[]> {
    return GLOSSARY_OUTBOX.getFiles(entry, siteId);
  }

  /** Whether the user changed what a form first showed. */
  hasEntryChanged(entry: Written, original: Written): boolean {
    return (
      entry.concept !== original.concept ||
      entry.definition !== original.definition ||
      JSON.stringify(entry.options) !== JSON.stringify(original.options) ||
      CoreFileUploader.instance.areFileListDifferent([...entry.files], [...original.files])
    );
  }

  /**
   * Whether the device knows an entry with this name, on the site or waiting. It may not know all that the site has.
   *
   * @param timeCreated Of the stored entry that is to have the name.
   */
  async isConceptKnown(glossary: AddonModGlossaryPlace, concept: string, timeCreated: number): Promise<boolean> {
    const unsent = await AddonModGlossaryOffline.instance.getEntries(glossary.id);
    const options = { readingStrategy: ReadingStrategy.OnlyCache };
    const onSite = await ignoreErrors(AddonModGlossary.instance.getAllEntries(glossary, 'letter', options));
    const names = [
      ...unsent.filter(({ data }) => data.timecreated !== timeCreated).map(({ data }) => data.concept),
      ...(onSite ?? []).map((entry) => CoreTextUtils.instance.cleanTags(entry.concept, true)),
    ];
    return names.some((name) => name.trim().toLowerCase() === concept.toLowerCase());
  }
}

export class AddonModGlossaryHelper extends makeSingleton(AddonModGlossaryHelperProvider) {}
