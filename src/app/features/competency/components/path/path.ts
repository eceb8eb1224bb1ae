import { Component, computed, input } from '@angular/core';
import { CoreLinkDirective } from '@/directives/link';
import type { AddonCompetencyPath } from '../../services/competency-records';
import { AddonCompetencySummaryLinkComponent } from '../summary-link/summary-link';

/** The framework of a competency, and the competencies above it. */
@Component({
  selector: 'addon-competency-path',
  imports: [AddonCompetencySummaryLinkComponent, CoreLinkDirective],
  template: `
    @if (path().showlinks && !climbing()) {
      <a core-link [href]="frameworkUrl()" [title]="path().framework.name">{{ path().framework.name }}</a>
    } @else {
      {{ path().framework.name }}
    }
    @if (!climbing() || path().ancestors.length) {
      &nbsp;/&nbsp;
    }
    @for (ancestor of path().ancestors; track ancestor.id) {
      @if (path().showlinks || climbing()) {
        <addon-competency-summary-link
          [competencyId]="ancestor.id"
          [contextLevel]="contextLevel()"
          [contextInstanceId]="contextInstanceId()"
          >{{ ancestor.name }}</addon-competency-summary-link
        >
      } @else {
        {{ ancestor.name }}
      }
      @if (!ancestor.last) {
        &nbsp;/&nbsp;
      }
    }
  `,
})
export class AddonCompetencyPathComponent {
  readonly path = input.required<AddonCompetencyPath>();
  /** Where the competency is looked at. */
  readonly contextLevel = input.required<string>();
  readonly contextInstanceId = input.required<number>();
  /** On the way from one competency to the one above, which everybody may go: without the framework's own page. */
  readonly climbing = input(false);

  protected readonly frameworkUrl = computed(() => {
    const { pluginbaseurl, framework, pagecontextid } = this.path();
    return `${pluginbaseurl}/competencies.php?competencyframeworkid=${framework.id}&pagecontextid=${pagecontextid}`;
  });
}
