/*
 * Renders the submission plugin component with different handlers registered and compares the
 * visible lines of text with those expected. The cases cover both ways of showing a plugin: the
 * generic contents, with or without the notice, and a component that the handler brings along.
 */
import { Component, input } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { setUpClient } from '@testing/client';
import { demoSite } from '@testing/demo-site';
import { eventually } from '@testing/eventually';
import { signIn } from '@testing/signed-in';
import type { AddonModAssignPlugin } from '../../services/assign-records';
import { AddonModAssignSubmissionDelegate, AddonModAssignSubmissionHandler } from '../../services/submission-delegate';
import { AddonModAssignSubmissionPluginComponent } from './submission-plugin';

/**
 * Prints a config value, so the last case also proves that the configs reach a handler's
 * component.
 */
@Component({ selector: 'app-boat', template: 'Sails in {{ configs()["season"] }}' })
class Boat {
  readonly configs = input<Record<string, string>>({});
}

const NOT_SUPPORTED = "The app can't fully show this kind of submission.";

describe('a part of a submission', () => {
  setUpClient();

  const boat: AddonModAssignSubmissionHandler = { name: 'Boat', type: 'boat', canEdit: false, isEnabled: () => true };
  const oldMolly = [{ name: 'boat', text: '<p>Old Molly</p>', format: 1 }];

  // The lines are expected in the order of the template: name, notice, text. A handler that is
  // switched off gives the same result as none, while one that is enabled but has no component
  // drops just the notice.
  it.each([
    { case: 'of a kind that nobody knows', editorfields: oldMolly, shown: ['Boat used', NOT_SUPPORTED, 'Old Molly'] },
    { case: 'of such a kind, and empty', editorfields: [], shown: [] },
    {
      case: 'whose handler has no component',
      handler: boat,
      editorfields: oldMolly,
      shown: ['Boat used', 'Old Molly'],
    },
    {
      case: 'whose handler the site has switched off',
      handler: { ...boat, isEnabled: () => false },
      editorfields: oldMolly,
      shown: ['Boat used', NOT_SUPPORTED, 'Old Molly'],
    },
    {
      case: 'with a component of its own',
      handler: { ...boat, getComponent: async () => Boat },
      editorfields: oldMolly,
      shown: ['Sails in summer'],
    },
  ])('$case shows what it can', async ({ handler, editorfields, shown }) => {
    await signIn(demoSite());
    const delegate = TestBed.inject(AddonModAssignSubmissionDelegate);
    if (handler) {
      delegate.registerHandler(handler);
    }
    // Awaited before the component is created, because its ngOnInit asks the delegate only once.
    await delegate.handlersInitPromise;

    const fixture = TestBed.createComponent(AddonModAssignSubmissionPluginComponent);
    const plugin: AddonModAssignPlugin = { type: 'boat', name: 'Boat used', editorfields };
    // Subtype and plugin match what the component filters by, so the row arrives as season:
    // "summer".
    const configs = [{ subtype: 'assignsubmission', plugin: 'boat', name: 'season', value: 'summer' }];
    fixture.componentRef.setInput('assign', { id: 1, cmid: 2, course: 3, configs });
    fixture.componentRef.setInput('plugin', plugin);
    const element: HTMLElement = fixture.nativeElement;
    // The lookup in ngOnInit is asynchronous, so the check is repeated. The loading must be gone
    // first, or the empty case could pass before anything was decided.
    await eventually(() => {
      expect(element.querySelector('core-loading')).toBe(null);
      // An element that is hidden gives all its words, but not to those around it.
      const texts = element.parentElement!.innerText.split('\n').map((line) => line.trim());
      // Blank lines are dropped, so that an empty plugin compares equal to an empty list.
      expect(texts.filter(Boolean)).toEqual(shown);
    });
  });
});
