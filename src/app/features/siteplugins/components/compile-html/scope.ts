/*
 * Collects the components, directives and pipes that a plugin's template can use at run time. The
 * four lists are joined into one, from which compile.ts reads the definition that the framework
 * keeps on each class, sorting pipes from the rest. That module is imported on demand by
 * compile-html.ts, so reaching this list through it costs nothing until a template has to be made.
 * Nothing here is looked up by class name: a template meets an entry through its selector or pipe
 * name. The link directive declared here serves those templates too.
 */
import { Directive, ElementRef, Type, inject } from '@angular/core';
import {
  CheckboxControlValueAccessor,
  DefaultValueAccessor,
  NgControlStatus,
  NgModel,
  NgSelectOption,
  NumberValueAccessor,
  RadioControlValueAccessor,
  SelectControlValueAccessor,
} from '@angular/forms';
import { IonAccordion } from '@ionic/angular/ion-accordion';
import { IonAccordionGroup } from '@ionic/angular/ion-accordion-group';
import { IonAvatar } from '@ionic/angular/ion-avatar';
import { IonBadge } from '@ionic/angular/ion-badge';
import { IonButton } from '@ionic/angular/ion-button';
import { IonButtons } from '@ionic/angular/ion-buttons';
import { IonCard } from '@ionic/angular/ion-card';
import { IonCardContent } from '@ionic/angular/ion-card-content';
import { IonCardHeader } from '@ionic/angular/ion-card-header';
import { IonCardSubtitle } from '@ionic/angular/ion-card-subtitle';
import { IonCardTitle } from '@ionic/angular/ion-card-title';
import { IonCheckbox } from '@ionic/angular/ion-checkbox';
import { IonChip } from '@ionic/angular/ion-chip';
import { IonCol } from '@ionic/angular/ion-col';
import { IonContent } from '@ionic/angular/ion-content';
import { IonDatetime } from '@ionic/angular/ion-datetime';
import { IonDatetimeButton } from '@ionic/angular/ion-datetime-button';
import { IonFab } from '@ionic/angular/ion-fab';
import { IonFabButton } from '@ionic/angular/ion-fab-button';
import { IonFabList } from '@ionic/angular/ion-fab-list';
import { IonFooter } from '@ionic/angular/ion-footer';
import { IonGrid } from '@ionic/angular/ion-grid';
import { IonHeader } from '@ionic/angular/ion-header';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonImg } from '@ionic/angular/ion-img';
import { IonInput } from '@ionic/angular/ion-input';
import { IonItem } from '@ionic/angular/ion-item';
import { IonItemDivider } from '@ionic/angular/ion-item-divider';
import { IonItemGroup } from '@ionic/angular/ion-item-group';
import { IonItemOption } from '@ionic/angular/ion-item-option';
import { IonItemOptions } from '@ionic/angular/ion-item-options';
import { IonItemSliding } from '@ionic/angular/ion-item-sliding';
import { IonLabel } from '@ionic/angular/ion-label';
import { IonList } from '@ionic/angular/ion-list';
import { IonListHeader } from '@ionic/angular/ion-list-header';
import { IonNote } from '@ionic/angular/ion-note';
import { IonProgressBar } from '@ionic/angular/ion-progress-bar';
import { IonRadio } from '@ionic/angular/ion-radio';
import { IonRadioGroup } from '@ionic/angular/ion-radio-group';
import { IonRange } from '@ionic/angular/ion-range';
import { IonRefresher } from '@ionic/angular/ion-refresher';
import { IonRefresherContent } from '@ionic/angular/ion-refresher-content';
import { IonReorder } from '@ionic/angular/ion-reorder';
import { IonReorderGroup } from '@ionic/angular/ion-reorder-group';
import { IonRow } from '@ionic/angular/ion-row';
import { IonSearchbar } from '@ionic/angular/ion-searchbar';
import { IonSegment } from '@ionic/angular/ion-segment';
import { IonSegmentButton } from '@ionic/angular/ion-segment-button';
import { IonSelect } from '@ionic/angular/ion-select';
import { IonSelectOption } from '@ionic/angular/ion-select-option';
import { IonSkeletonText } from '@ionic/angular/ion-skeleton-text';
import { IonSpinner } from '@ionic/angular/ion-spinner';
import { IonText } from '@ionic/angular/ion-text';
import { IonTextarea } from '@ionic/angular/ion-textarea';
import { IonThumbnail } from '@ionic/angular/ion-thumbnail';
import { IonTitle } from '@ionic/angular/ion-title';
import { IonToggle } from '@ionic/angular/ion-toggle';
import { IonToolbar } from '@ionic/angular/ion-toolbar';
import { TranslatePipe } from '@ngx-translate/core';
import { CoreAttachmentsComponent } from '@/components/attachments/attachments';
import { CoreChartComponent } from '@/components/chart/chart';
import { CoreContextMenuComponent } from '@/components/context-menu/context-menu';
import { CoreContextMenuItemComponent } from '@/components/context-menu/context-menu-item';
import { CoreDownloadRefreshComponent } from '@/components/download-refresh/download-refresh';
import { CoreEmptyBoxComponent } from '@/components/empty-box/empty-box';
import { CoreFileComponent } from '@/components/file/file';
import { CoreIconComponent } from '@/components/icon/icon';
import { CoreIframeComponent } from '@/components/iframe/iframe';
import { CoreInfiniteLoadingComponent } from '@/components/infinite-loading/infinite-loading';
import { CoreInputErrorsComponent } from '@/components/input-errors/input-errors';
import { CoreLoadingComponent } from '@/components/loading/loading';
import { CoreMarkRequiredComponent } from '@/components/mark-required/mark-required';
import { CoreNavbarButtonsComponent } from '@/components/navbar-buttons/navbar-buttons';
import { CoreProgressBarComponent } from '@/components/progress-bar/progress-bar';
import { CoreRichTextEditorComponent } from '@/components/rich-text-editor/rich-text-editor';
import { CoreSearchBoxComponent } from '@/components/search-box/search-box';
import { CoreShowPasswordComponent } from '@/components/show-password/show-password';
import { CoreStyleComponent } from '@/components/style/style';
import { CoreTabComponent } from '@/components/tabs/tab';
import { CoreTabsComponent } from '@/components/tabs/tabs';
import { CoreTimerComponent } from '@/components/timer/timer';
import { CoreUserAvatarComponent } from '@/components/user-avatar/user-avatar';
import { CoreAutoFocusDirective } from '@/directives/auto-focus';
import { CoreExternalContentDirective } from '@/directives/external-content';
import { CoreFaIconDirective } from '@/directives/fa-icon';
import { CoreFormatTextDirective } from '@/directives/format-text';
import { CoreLinkDirective } from '@/directives/link';
import { followOnClick } from '@/directives/link/follow';
import { CoreLongPressDirective } from '@/directives/long-press';
import { CoreSupressEventsDirective } from '@/directives/supress-events';
import { CoreUserLinkDirective } from '@/directives/user-link';
import { CoreCreateLinksPipe } from '@/pipes/create-links';
import { CoreDateDayOrTimePipe } from '@/pipes/date-day-or-time';
import { CoreDurationPipe } from '@/pipes/duration';
import { FileSizePipe } from '@/pipes/file-size';
import { CoreFormatDatePipe } from '@/pipes/format-date';
import { CoreNoTagsPipe } from '@/pipes/no-tags';
import { CoreSecondsToHMSPipe } from '@/pipes/seconds-to-hms';
import { CoreTimeAgoPipe } from '@/pipes/time-ago';
import {
  CoreClassDirective,
  CoreForDirective,
  CoreIfDirective,
  CoreStyleDirective,
  CoreTemplateOutletDirective,
} from './structural';

/** A plain link would lead the app's own page away. */
@Directive({ selector: 'a[href]:not([core-link])' })
export class CorePlainLinkDirective {
  /**
   * The selector matches a written address as well as a bound one, such as [href]="url". Links
   * that carry core-link are left out, so this directive adds no second handler to them. An anchor
   * without an address is not matched either, and a template can give it a click handler of its
   * own.
   */
  constructor() {
    // The element is injected here because inject works only while the directive is being
    // constructed. The handler is attached once per link at that point, before bindings have set
    // the address, so the address cannot be read in this constructor.
    followOnClick(inject<ElementRef<Element>>(ElementRef).nativeElement, () => ({ capture: true }));
  }
}

/**
 * Components, directives and pipes may be mixed, as compile.ts sorts them by the definition found
 * on each class; a class with none is dropped silently. What happens when something is absent
 * depends on its kind. An unknown tag with a hyphen stays a bare element and an unknown attribute
 * has no effect, both without an error. An unknown pipe throws when the view is created, and the
 * whole content gives way to the error message. Removing an entry can therefore break plugins
 * without any sign when the app is built.
 */
const own: Type<unknown>[] = [
  CoreAttachmentsComponent,
  CoreAutoFocusDirective,
  CoreChartComponent,
  CoreContextMenuComponent,
  CoreContextMenuItemComponent,
  CoreCreateLinksPipe,
  CoreDateDayOrTimePipe,
  CoreDownloadRefreshComponent,
  CoreDurationPipe,
  CoreEmptyBoxComponent,
  CoreExternalContentDirective,
  CoreFaIconDirective,
  CoreFileComponent,
  FileSizePipe,
  CoreFormatDatePipe,
  CoreFormatTextDirective,
  CoreIconComponent,
  CoreIframeComponent,
  CoreInfiniteLoadingComponent,
  CoreInputErrorsComponent,
  CoreLinkDirective,
  CoreLoadingComponent,
  CoreLongPressDirective,
  CoreMarkRequiredComponent,
  CoreNavbarButtonsComponent,
  CoreNoTagsPipe,
  CorePlainLinkDirective,
  CoreProgressBarComponent,
  CoreRichTextEditorComponent,
  CoreSearchBoxComponent,
  CoreSecondsToHMSPipe,
  CoreShowPasswordComponent,
  CoreStyleComponent,
  CoreSupressEventsDirective,
  CoreTabComponent,
  CoreTabsComponent,
  CoreTimeAgoPipe,
  CoreTimerComponent,
  CoreUserAvatarComponent,
  CoreUserLinkDirective,
];

/**
 * These classes give the Ionic tags their Angular side, so that inputs and outputs in a template
 * reach them. A tag that is not listed, for example ion-modal, is still accepted, because
 * compile.ts allows custom elements, but no Angular class stands behind it. Supporting another one
 * takes both an import and an entry here; the import alone does not bring it into the scope.
 */
const elements: Type<unknown>[] = [
  IonAccordion,
  IonAccordionGroup,
  IonAvatar,
  IonBadge,
  IonButton,
  IonButtons,
  IonCard,
  IonCardContent,
  IonCardHeader,
  IonCardSubtitle,
  IonCardTitle,
  IonCheckbox,
  IonChip,
  IonCol,
  IonContent,
  IonDatetime,
  IonDatetimeButton,
  IonFab,
  IonFabButton,
  IonFabList,
  IonFooter,
  IonGrid,
  IonHeader,
  IonIcon,
  IonImg,
  IonInput,
  IonItem,
  IonItemDivider,
  IonItemGroup,
  IonItemOption,
  IonItemOptions,
  IonItemSliding,
  IonLabel,
  IonList,
  IonListHeader,
  IonNote,
  IonProgressBar,
  IonRadio,
  IonRadioGroup,
  IonRange,
  IonRefresher,
  IonRefresherContent,
  IonReorder,
  IonReorderGroup,
  IonRow,
  IonSearchbar,
  IonSegment,
  IonSegmentButton,
  IonSelect,
  IonSelectOption,
  IonSkeletonText,
  IonSpinner,
  IonText,
  IonTextarea,
  IonThumbnail,
  IonTitle,
  IonToggle,
  IonToolbar,
];

const common: Type<unknown>[] = [
  CoreClassDirective,
  CoreForDirective,
  CoreIfDirective,
  CoreStyleDirective,
  CoreTemplateOutletDirective,
  TranslatePipe,
];

/**
 * NgModel needs a value accessor on the same element and throws without one, so the accessors
 * belong with it. The selector of each decides which field it serves: a text field gets the
 * default one, while a number field also matches the number accessor, which hands over 5 instead
 * of "5". NgSelectOption lets an option carry an object as its value. NgForm is not listed, so
 * each model stands alone and needs no name, even inside a form element.
 */
const forms: Type<unknown>[] = [
  CheckboxControlValueAccessor,
  DefaultValueAccessor,
  NgControlStatus,
  NgModel,
  NgSelectOption,
  NumberValueAccessor,
  RadioControlValueAccessor,
  SelectControlValueAccessor,
];

/** What templates of plugins can use. */
export const SCOPE: readonly Type<unknown>[] = [...common, ...forms, ...own, ...elements];
