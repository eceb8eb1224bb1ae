/*
 * Shows the description of a competency and its place among those above it, without anybody's
 * rating. The id comes from the navigation, the base class reads the summary, and the template
 * waits for it before it shows the card. The path is shown in climbing mode: the framework is
 * plain text, and each ancestor is a button that opens this same page for that ancestor. The
 * context is handed on with every such step.
 */
import { Component, computed, input } from '@angular/core';
import { IonCard } from '@ionic/angular/ion-card';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import { TranslatePipe } from '@ngx-translate/core';
import { CorePageHeaderComponent } from '@/components/page-header/page-header';
import { CoreFormatTextDirective } from '@/directives/format-text';
import type { CoreReadOptions } from '@/services/sites/reading-strategy';
import { idParam } from '@/singletons/params';
import { AddonCompetencyContentComponent } from '../../components/content/content';
import { AddonCompetencyScreen } from '../../components/content/screen';
import { AddonCompetencyPathComponent } from '../../components/path/path';
import { AddonCompetency } from '../../services/competency';
import type { AddonCompetencySummary } from '../../services/competency-records';
import { titleOf } from '../../services/title';

/** What a competency is, whoever has it. */
@Component({
  selector: 'page-addon-competency-competency-summary',
  imports: [
    AddonCompetencyContentComponent,
    AddonCompetencyPathComponent,
    CoreFormatTextDirective,
    CorePageHeaderComponent,
    IonCard,
    IonItem,
    IonLabel,
    TranslatePipe,
  ],
  template: `
    <ion-header
      [pageTitle]="title() ?? ('addon.competency.competencies' | translate)"
      [contextLevel]="contextLevel()"
      [contextInstanceId]="contextInstanceId()"
    />
    <addon-competency-content [screen]="this">
      @if (competency(); as summary) {
        <ion-card>
          @if (summary.competency.description; as description) {
            <ion-item>
              <ion-label class="ion-text-wrap">
                <core-format-text
                  [text]="description"
                  [contextLevel]="contextLevel()"
                  [contextInstanceId]="contextInstanceId()"
                />
              </ion-label>
            </ion-item>
          }
          <dl class="core-facts">
            <div class="long">
              <dt>{{ 'addon.competency.path' | translate }}</dt>
              <dd>
                <addon-competency-path
                  [climbing]="true"
                  [path]="summary.comppath"
                  [contextLevel]="contextLevel()"
                  [contextInstanceId]="contextInstanceId()"
                />
              </dd>
            </div>
          </dl>
        </ion-card>
      }
    </addon-competency-content>
  `,
})
export class AddonCompetencyCompetencySummaryPage extends AddonCompetencyScreen<AddonCompetencySummary> {
  /**
   * Required, because there is nothing to read without it.
   */
  readonly competencyId = input.required({ transform: idParam });
  /** Where the competency is looked at. */
  readonly contextLevel = input('system');
  /**
   * Together with the level it says where texts are formatted. If the page is opened without a
   * context, the pair is `system` and 0; a caller that gives a level should give the matching id
   * too.
   */
  readonly contextInstanceId = input(0, { transform: idParam });

  /**
   * The same signal under a name that suits the template, not a copy. It can be assigned here
   * because the fields of the base class are initialised first.
   */
  protected readonly competency = this.contents;
  /**
   * While nothing has been read, `titleOf` gets undefined. If it yields null or undefined, the
   * header falls back to the general title.
   */
  protected readonly title = computed(() => titleOf(this.competency()?.competency));

  /**
   * Only the id decides what is read; the context affects the display alone. A rejection passes
   * straight to `screenData`.
   */
  protected override read(options: CoreReadOptions): Promise<AddonCompetencySummary> {
    return AddonCompetency.instance.getCompetencySummary(this.competencyId(), options);
  }
}
