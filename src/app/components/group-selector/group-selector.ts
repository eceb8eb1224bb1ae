import { Component, computed, input, output } from '@angular/core';
import { FormsModule } from '@angular/forms';
import { IonItem } from '@ionic/angular/ion-item';
import { IonSelect } from '@ionic/angular/ion-select';
import { IonSelectOption } from '@ionic/angular/ion-select-option';
import { TranslatePipe } from '@ngx-translate/core';
import { CorePlainNamePipe } from '@/pipes/plain-name';
import { CoreLoadingComponent } from '../loading/loading';
import { CoreActivityGroupsInfo, CoreGroups } from '@/services/groups';

/**
 * Lets the user choose whose work an activity shows; draws no selector where there are no groups. What belongs to the
 * group stands inside, so that nobody sees the work of one group under the name of another.
 */
@Component({
  selector: 'core-group-selector',
  imports: [CoreLoadingComponent, CorePlainNamePipe, FormsModule, IonItem, IonSelect, IonSelectOption, TranslatePipe],
  template: `
    @let info = groupInfo();
    @if (info && (info.separateGroups || info.visibleGroups)) {
      <ion-item>
        <ion-select
          interface="action-sheet"
          [cancelText]="'core.cancel' | translate"
          [ngModel]="shown()"
          (ngModelChange)="selectedChange.emit($event)"
        >
          <span slot="label">{{
            (info.separateGroups ? 'core.groupsseparate' : 'core.groupsvisible') | translate
          }}</span>
          @for (one of info.groups; track one.id) {
            <ion-select-option [value]="one.id">{{ one.name | corePlainName }}</ion-select-option>
          }
        </ion-select>
      </ion-item>
    }
    <core-loading [hideUntil]="!isPending()"><ng-content /></core-loading>
  `,
})
export class CoreGroupSelectorComponent {
  readonly groupInfo = input<CoreActivityGroupsInfo>();
  /** What the user has asked for; the selector shows whose work is read for it, by the same rule. */
  readonly selected = input(0);
  /** What is inside still answers an earlier choice. */
  readonly isPending = input(false);
  readonly selectedChange = output<number>();

  protected readonly shown = computed(() => {
    const info = this.groupInfo();
    return info && CoreGroups.instance.validateGroupId(this.selected(), info);
  });
}
