/*
 * Lists the user's contacts. Loading, selecting and reacting to changes are inherited from
 * AddonMessagesPeople, which calls readPage with an offset, not a page number; this class supplies
 * the request and the text for an empty list.
 */
import { Component } from '@angular/core';
import type { CoreReadOptions } from '@/services/sites/reading-strategy';
import { AddonMessages } from '../../services/messages';
import { AddonMessagesPeople, PEOPLE_PARTS } from '../people/people';

/** Who is a contact of the user. */
@Component({
  selector: 'addon-messages-confirmed-contacts',
  imports: [PEOPLE_PARTS],
  templateUrl: '../people/people.html',
})
export class AddonMessagesConfirmedContactsComponent extends AddonMessagesPeople {
  protected override readonly isAsking = false;
  protected override readonly emptyMessage = 'addon.messages.nocontactsgetstarted';

  protected override readPage(from: number, options: CoreReadOptions) {
    return AddonMessages.instance.getUserContacts(from, options);
  }
}
