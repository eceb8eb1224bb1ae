import { Component, computed, inject } from '@angular/core';
import { CoreQuestionHost, CoreQuestionPartComponent } from '@/features/question';
import { CoreSitePluginsPartComponent } from './part';

/** A question of a type that a plugin of the site brings. */
@Component({
  selector: 'core-site-plugins-question',
  imports: [CoreSitePluginsPartComponent],
  template: `
    <core-site-plugins-part
      registry="CoreQuestionDelegate"
      [type]="question().type"
      [data]="jsData()"
      (created)="componentCreated()"
    />
  `,
})
export class CoreSitePluginsQuestionComponent extends CoreQuestionPartComponent {
  private readonly host = inject(CoreQuestionHost);
  protected readonly jsData = computed(() => dataOf(this));

  /** Only now are its fields in the form. */
  protected componentCreated(): void {
    this.host.ready();
  }
}

/** What a behaviour that a plugin of the site brings adds to a question. */
@Component({
  selector: 'core-site-plugins-question-behaviour',
  imports: [CoreSitePluginsPartComponent],
  template: `
    <core-site-plugins-part
      registry="CoreQuestionBehaviourDelegate"
      [type]="question().behaviour ?? ''"
      [data]="jsData()"
    />
  `,
})
export class CoreSitePluginsQuestionBehaviourComponent extends CoreQuestionPartComponent {
  protected readonly jsData = computed(() => dataOf(this));
}

function dataOf(part: CoreQuestionPartComponent): Record<string, unknown> {
  return {
    question: part.question(),
    component: part.component(),
    componentId: part.componentId(),
    attemptId: part.attemptId(),
    usageId: part.usageId(),
    offlineEnabled: part.offlineEnabled(),
    contextLevel: part.contextLevel(),
    contextInstanceId: part.contextInstanceId(),
    courseId: part.courseId(),
    review: part.review(),
  };
}
