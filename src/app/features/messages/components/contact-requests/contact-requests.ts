/*
 * Lists those who have asked to become contacts, with the template and behaviour that the
 * confirmed contacts have too. `isAsking` is what sets the two apart for the template, and
 * readPage fetches requests from the given offset.
 */
import { Component } from '@angular/core';
import type { CoreReadOptions } from '@/services/sites/reading-strategy';
import { AddonMessages } from '../../services/messages';
import { AddonMessagesPeople, PEOPLE_PARTS } from '../people/people';

/** Who would like to be a contact of the user. */
@Component({
  selector: 'addon-messages-contact-requests',
  imports: [PEOPLE_PARTS],
  templateUrl: '../people/people.html',
})
export class AddonMessagesContactRequestsComponent extends AddonMessagesPeople {
  protected override readonly isAsking = true;
  protected override readonly emptyMessage = 'addon.messages.nocontactrequests';

  protected override readPage(from: number, options: CoreReadOptions) {
    return AddonMessages.instance.getContactRequests(from, options);
  }
}
