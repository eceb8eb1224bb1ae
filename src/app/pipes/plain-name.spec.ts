/*
 * Gives `plainName` a text in two languages and checks that only the current one is left, without
 * its tags.
 */
import { TranslateService } from '@ngx-translate/core';
import { TestBed } from '@angular/core/testing';
import { setUpClient } from '@testing/client';
import { plainName } from './plain-name';

describe('a name that a site gives', () => {
  setUpClient();

  it("is in the user's language, without markup", () => {
    const name = '<span lang="en" class="multilang">Our school</span><span lang="de" class="multilang">Schule</span>';
    expect(plainName(`<b>${name}</b>`)).toBe('Our school');
    const translate = TestBed.inject(TranslateService);
    // An empty translation will do: only the code of the current language picks the text.
    translate.setTranslation('de', {});
    translate.use('de');
    expect(plainName(name)).toBe('Schule');
  });
});
