/*
 * Lets the user set what a list of entries is searched by: either a plain text or criteria for
 * fields and author, with an order and a direction. The search that comes in is copied into a form
 * and a signal when the page starts, and submitting builds a new search from them and closes the
 * modal with it. The form starts empty: init adds three controls, and those of the advanced search
 * must join the same group, because its values are where the criteria are read from.
 */
import { Component, OnInit, computed, input, signal } from '@angular/core';
import { FormControl, FormGroup, ReactiveFormsModule } from '@angular/forms';
import { IonButton } from '@ionic/angular/ion-button';
import { IonContent } from '@ionic/angular/ion-content';
import { IonInput } from '@ionic/angular/ion-input';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import { IonSegment } from '@ionic/angular/ion-segment';
import { IonSegmentButton } from '@ionic/angular/ion-segment-button';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreModalHeaderComponent } from '@/components/page-header/modal-header';
import { ModalController } from '@/singletons/platform';
import { AUTHOR_CRITERIA } from '../../components/template/author-input';
import { AddonModDataTemplateComponent } from '../../components/template/template';
import { readCriteria } from '../../fields/rules';
import type {
  AddonModDataCriterion,
  AddonModDataField,
  AddonModDataRecord,
  AddonModDataSearch,
} from '../../services/data-records';

/** The site's own orders, with the keys of their names. */
const ORDERS = [
  { value: '0', name: 'addon.mod_data.timeadded' },
  { value: '-4', name: 'addon.mod_data.timemodified' },
  { value: '-1', name: 'addon.mod_data.authorfirstname' },
  { value: '-2', name: 'addon.mod_data.authorlastname' },
] as const;

/** What the list of entries is asked for. Closes with the search; with nothing when the user gives it up. */
@Component({
  selector: 'page-addon-mod-data-search',
  imports: [
    AddonModDataTemplateComponent,
    CoreModalHeaderComponent,
    IonButton,
    IonContent,
    IonInput,
    IonItem,
    IonLabel,
    IonSegment,
    IonSegmentButton,
    ReactiveFormsModule,
    TranslatePipe,
  ],
  templateUrl: './search.html',
  styleUrl: './search.css',
})
export class AddonModDataSearchPage implements OnInit {
  readonly search = input.required<AddonModDataSearch>();
  readonly database = input.required<AddonModDataRecord>();
  readonly fields = input.required<readonly AddonModDataField[]>();

  protected readonly orders = ORDERS;
  /**
   * Kept apart from the input, so switching between the two kinds changes nothing for the list
   * until the form is submitted.
   */
  protected readonly searchingAdvanced = signal(false);
  /** By the names of the controls. Those of the advanced search write into it. */
  protected readonly criteria = computed(() =>
    Object.fromEntries(this.search().advanced.map(({ name, value }) => [name, value])),
  );
  protected readonly searchForm = new FormGroup<Record<string, FormControl>>({});

  ngOnInit(): void {
    // Required inputs can't be read while the class is constructed, so the form is filled here.
    const { searchingAdvanced, text, sortBy, sortDirection } = this.search();
    this.searchingAdvanced.set(searchingAdvanced);
    for (const [name, value] of Object.entries({ text, sortBy, sortDirection })) {
      this.searchForm.addControl(name, new FormControl(value));
    }
  }

  protected changeAdvanced(advanced: boolean): void {
    this.searchingAdvanced.set(advanced);
  }

  protected searchEntries(event: Event): void {
    event.preventDefault();
    event.stopPropagation();
    const values = this.searchForm.value as Record<string, unknown>;
    // Just the kind in use is replaced; the other one stays as it came in. A search for the text
    // 'ab' gives `searching` true and keeps the former advanced criteria, while an empty text or
    // an empty list of criteria gives false.
    const found = this.searchingAdvanced()
      ? { advanced: this.getSearchDataFromForm(values) }
      : { text: String(values['text'] ?? '') };
    this.closeModal({
      ...this.search(),
      ...found,
      searchingAdvanced: this.searchingAdvanced(),
      searching: 'text' in found ? !!found.text : found.advanced.length > 0,
      sortBy: String(values['sortBy']),
      sortDirection: values['sortDirection'] === 'ASC' ? 'ASC' : 'DESC',
    });
  }

  protected closeModal(search?: AddonModDataSearch): void {
    void ModalController.instance.dismiss(search);
  }

  /**
   * Criteria of fields come first, then those of the author. A name of nothing but spaces is
   * dropped, as it would otherwise count as a criterion and turn `searching` on.
   */
  private getSearchDataFromForm(values: Readonly<Record<string, unknown>>): AddonModDataCriterion[] {
    const author = Object.values(AUTHOR_CRITERIA)
      .filter((name) => String(values[name] ?? '').trim())
      .map((name) => ({ name, value: values[name] }));
    return [...readCriteria(this.fields(), values), ...author];
  }
}
