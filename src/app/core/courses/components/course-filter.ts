/*
 * A search input bound to the two-way `text` model: typing writes each input event's value into
 * it, and a value set by the parent shows in the input. The clear button exists while the text
 * isn't empty.
 */
import { Component, ElementRef, inject, model } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonIcon } from '@ionic/angular/ion-icon';
import { TranslatePipe } from '@ngx-translate/core';

/** The field that narrows a list of the user's courses while they type. */
@Component({
  selector: 'core-courses-course-filter',
  imports: [IonButton, IonIcon, TranslatePipe],
  template: `
    <ion-icon name="search" aria-hidden="true" />
    <input
      type="search"
      enterkeyhint="search"
      autocomplete="off"
      [placeholder]="'core.courses.filtermycourses' | translate"
      [attr.aria-label]="'core.courses.filtermycourses' | translate"
      [value]="text()"
      (input)="changed($event)"
    />
    @if (text()) {
      <ion-button fill="clear" size="small" [attr.aria-label]="'core.clearsearch' | translate" (click)="clear()">
        <ion-icon slot="icon-only" name="close" aria-hidden="true" />
      </ion-button>
    }
  `,
  styleUrl: './course-filter.css',
})
export class CoreCoursesCourseFilterComponent {
  readonly text = model('');

  private readonly element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;

  /**
   * Does nothing while the input isn't in the DOM yet, since the query then gives null.
   */
  focus(): void {
    this.element.querySelector('input')?.focus();
  }

  /**
   * Emptying the text removes the button that was just pressed, so the focus goes back to the
   * input and the user can go on typing.
   */
  protected clear(): void {
    this.text.set('');
    this.focus();
  }

  protected changed(event: Event): void {
    this.text.set((event.target as HTMLInputElement).value);
  }
}
