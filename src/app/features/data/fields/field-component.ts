import { Directive, ElementRef, OnInit, computed, inject, input, output } from '@angular/core';
import { FormControl, FormGroup, ValidatorFn } from '@angular/forms';
import { AddonModDataProvider } from '../services/data';
import type {
  AddonModDataContent,
  AddonModDataField,
  AddonModDataMode,
  AddonModDataRecord,
} from '../services/data-records';
import { controlName, rulesOf } from './rules';

/** The base of what draws the fields of a type, in forms, and in entries where it takes more than `getHtml`. */
@Directive()
export abstract class AddonModDataFieldComponent implements OnInit {
  readonly mode = input.required<AddonModDataMode>();
  readonly field = input.required<AddonModDataField>();
  /** What the entry holds for the field. */
  readonly value = input<AddonModDataContent>();
  readonly database = input<AddonModDataRecord>();
  /** Why the field can't stay like this. */
  readonly error = input<string>();
  /** The one form of the screen. */
  readonly form = input<FormGroup>();
  /** The conditions of the advanced search, by the names of the controls. */
  readonly search = input<Record<string, unknown>>();
  readonly entryId = input<number>();
  /** Asks for an entry to be opened. */
  readonly gotoEntry = output<number>();

  /** To which the files of the database belong. */
  protected readonly component = AddonModDataProvider.COMPONENT;
  protected readonly componentId = computed(() => this.database()?.coursemodule);
  protected readonly content = computed(() => this.value()?.content ?? '');

  /** Some values can't be entered in other ways than by hand. */
  protected readonly validators: Readonly<Record<string, ValidatorFn[]>> = {};

  private readonly element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
  /** What a browser can't read as a number or a day, it gives as nothing: it would be lost without a word. */
  private readonly isReadable: ValidatorFn = () =>
    this.element.querySelector('input')?.validity.badInput ? { unreadable: true } : null;

  ngOnInit(): void {
    const form = this.form();
    if (!form || this.isShowOrListMode()) {
      return;
    }
    const { getControls, getSearchControls } = rulesOf(this.field());
    const values =
      this.mode() === 'edit'
        ? getControls(this.value())
        : getSearchControls((end) => this.search()?.[controlName(this.field(), end)]);
    for (const [end, value] of Object.entries(values)) {
      const name = controlName(this.field(), end);
      // A template can name a field twice.
      if (!form.contains(name)) {
        form.addControl(name, new FormControl(value, [this.isReadable, ...(this.validators[end] ?? [])]));
      }
    }
  }

  /** Whether the value is only to be read. */
  isShowOrListMode(): boolean {
    return ['show', 'list'].includes(this.mode());
  }

  protected control(end = ''): FormControl {
    return this.form()!.controls[controlName(this.field(), end)] as FormControl;
  }

  /** For what changes a condition of the search beside its main control. */
  protected setSearch(end: string, value: unknown): void {
    const search = this.search();
    if (search) {
      search[controlName(this.field(), end)] = value;
    }
  }
}
