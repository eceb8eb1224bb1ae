import { Component, ElementRef, inject, model } from '@angular/core';
import { IonIcon } from '@ionic/angular/ion-icon';
import { TranslatePipe } from '@ngx-translate/core';

/** The field that narrows a list of the user's courses while they type. */
@Component({
  selector: 'core-courses-course-filter',
  imports: [IonIcon, TranslatePipe],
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
  `,
  styleUrl: './course-filter.css',
})
export class CoreCoursesCourseFilterComponent {
  readonly text = model('');

  private readonly element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;

  focus(): void {
    this.element.querySelector('input')?.focus();
  }

  protected changed(event: Event): void {
    this.text.set((event.target as HTMLInputElement).value);
  }
}
