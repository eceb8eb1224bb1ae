/*
 * Turns the template of a database and its entries into HTML, and puts components where the
 * template names a field or an action. The drawing consists of HTML with numbered marks and a list
 * of places, in which each number is an index. The text element gets the HTML together with a
 * function that, given the container, swaps the marks for elements and tells which component
 * belongs in each. All this waits until the handlers of the fields are known.
 */
import {
  Component,
  ViewEncapsulation,
  computed,
  inject,
  input,
  inputBinding,
  output,
  outputBinding,
  signal,
} from '@angular/core';
import type { FormGroup } from '@angular/forms';
import { CoreStyleComponent } from '@/components/style/style';
import { CoreFormatTextDirective } from '@/directives/format-text';
import type { CoreTextElementToShow } from '@/services/text-elements';
import { AddonModDataProvider } from '../../services/data';
import type {
  AddonModDataEntry,
  AddonModDataField,
  AddonModDataMode,
  AddonModDataRecord,
} from '../../services/data-records';
import { AddonModDataFieldsDelegate } from '../../services/fields-delegate';
import { openEntryPage } from '../../services/open-pages';
import { AddonModDataPlace, PLACES, drawList, drawOne } from '../../services/template';
import { AddonModDataActionComponent } from '../action/action';
import { AddonModDataFieldPluginComponent } from '../field-plugin/field-plugin';
import { AddonModDataAuthorInputComponent } from './author-input';
import { AddonModDataEntryStateComponent } from './entry-state';

/**
 * Entries, or a form, as the teacher has laid them out. The template is text of a site like any other: it is cleaned, and
 * nothing of it runs. Then the app's own elements take the places that it names.
 */
@Component({
  selector: 'addon-mod-data-template',
  imports: [CoreFormatTextDirective, CoreStyleComponent],
  template: `
    <core-style [css]="database().csstemplate" [prefix]="'.' + cssClass()" />
    @if (delegateReady()) {
      <core-format-text
        contextLevel="module"
        [text]="drawing().html"
        [insert]="insert()"
        [component]="component"
        [componentId]="database().coursemodule"
        [contextInstanceId]="database().coursemodule"
        [courseId]="database().course"
        (afterRender)="rendered.emit()"
      />
    }
  `,
  styleUrl: './template.css',
  encapsulation: ViewEncapsulation.None,
  host: { class: 'core-rows addon-data-contents', '[class]': 'cssClass()' },
})
export class AddonModDataTemplateComponent {
  readonly mode = input.required<AddonModDataMode>();
  readonly database = input.required<AddonModDataRecord>();
  readonly fields = input.required<readonly AddonModDataField[]>();
  /** One, except in a list. */
  readonly entries = input<readonly AddonModDataEntry[]>([]);
  readonly canApprove = input(false);
  /** The group whose entries are shown. */
  readonly group = input(0);
  /** In which the fields put their controls. */
  readonly form = input<FormGroup>();
  /** By the numbers of the fields. */
  readonly errors = input<Readonly<Record<number, string>>>({});
  readonly search = input<Record<string, unknown>>();
  /** All of it stands there. */
  readonly rendered = output<void>();

  protected readonly component = AddonModDataProvider.COMPONENT;
  /**
   * The number keeps the styles of one database off the entries of another: database 7 gets
   * `addon-data-entries-7`, and the style element puts the same class before its rules.
   */
  protected readonly cssClass = computed(() => `addon-data-entries-${this.database().id}`);
  /**
   * Outside a list only the first entry counts. Without one, as in the form for a new entry,
   * `drawOne` gets undefined.
   */
  protected readonly drawing = computed(() => {
    const mode = this.mode();
    return mode === 'list'
      ? drawList(this.database(), this.fields(), this.entries())
      : drawOne(this.database(), this.fields(), mode, this.entries()[0]);
  });
  /** Another function for each drawing: the same HTML can have other entries in it. */
  protected readonly insert = computed(() => {
    // Read outside the returned function, so that function holds on to the places which belong to
    // its own HTML.
    const { places } = this.drawing();
    return (container: HTMLElement) => this.putIn(container, places);
  });
  protected readonly delegateReady = signal(false);

  constructor() {
    // A field chooses its component once. Drawn before its handler is known, it would be taken for
    // an unknown type and remain so.
    void inject(AddonModDataFieldsDelegate)
      .allHandlersKnown()
      .then(() => this.delegateReady.set(true));
  }

  /**
   * Replaces the marks in the text by elements and returns what to show in them, in the order of
   * the text.
   */
  private putIn(container: HTMLElement, places: readonly AddonModDataPlace[]): CoreTextElementToShow[] {
    const texts = container.ownerDocument.createTreeWalker(container, NodeFilter.SHOW_TEXT);
    // Collected first and changed afterwards, since splitting and removing texts during the walk
    // would move the walker's own position.
    const marked: Text[] = [];
    while (texts.nextNode()) {
      const text = texts.currentNode as Text;
      // Each search has to start at the beginning of its text. A global flag on the expression
      // would carry a position over from one text to the next.
      if (PLACES.test(text.data)) {
        marked.push(text);
      }
    }

    const shown: CoreTextElementToShow[] = [];
    for (let text of marked) {
      // Goes through a text with several marks. From “by”, mark 0, “on”, mark 1, the first split
      // leaves “by” behind, the second cuts off mark 0, and the next round goes on with “on” and
      // mark 1.
      for (let found; (found = PLACES.exec(text.data));) {
        const mark = text.splitText(found.index);
        text = mark.splitText(found[0].length);
        // A number without a place gives undefined, and its mark is then removed like one that has
        // nothing to show in this mode.
        const place = places[Number(found[1])];
        const element = place && this.getElement(place);
        if (element) {
          shown.push(element);
          mark.replaceWith(element.place);
        } else {
          mark.remove();
        }
      }
    }
    return shown;
  }

  /**
   * Asks for the state first, then for a field, and takes the rest for an action. Undefined means
   * that the place stays empty.
   */
  private getElement({ field, action, entry, isState }: AddonModDataPlace): CoreTextElementToShow | undefined {
    const mode = this.mode();
    const database = this.database();
    if (isState) {
      const place = makePlace('addon-mod-data-entry-state');
      return { place, component: AddonModDataEntryStateComponent, inputs: { entry } };
    }
    if (field) {
      // A new entry has neither value nor number. The message is read inside a function, so a new
      // one reaches the field without another drawing, which would build the form anew.
      return {
        place: makePlace('addon-mod-data-field-plugin'),
        component: AddonModDataFieldPluginComponent,
        inputs: {
          mode,
          field,
          database,
          value: entry?.contents[field.id],
          entryId: entry?.id,
          form: this.form(),
          search: this.search(),
        },
        bindings: [
          inputBinding('error', () => this.errors()[field.id]),
          outputBinding<number>('gotoEntry', (entryId) =>
            openEntryPage(database, { entryId, offset: entry?.offset, group: this.group() }),
          ),
        ],
      };
    }
    // A search has no entry to act upon, so of all actions only the two names of the author have
    // something to show.
    if (mode === 'search') {
      const isAuthor = action === 'firstname' || action === 'lastname';
      return isAuthor
        ? {
            place: makePlace('addon-mod-data-author-input'),
            component: AddonModDataAuthorInputComponent,
            inputs: { part: action, form: this.form(), search: this.search() },
          }
        : undefined;
    }
    // The form is left out because the component of the actions knows only the modes 'list' and
    // 'show'.
    return entry && mode !== 'edit'
      ? {
          place: makePlace('addon-mod-data-action'),
          component: AddonModDataActionComponent,
          inputs: { action, entry, mode, database, canApprove: this.canApprove(), group: this.group() },
        }
      : undefined;
  }
}

/**
 * The name has to be the selector of the component that goes there, so that styles and queries by
 * tag find it.
 */
function makePlace(name: string): HTMLElement {
  return document.createElement(name);
}
