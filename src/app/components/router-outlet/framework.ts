// The parts of the screens framework on which our own stand. The build for users takes framework.production.ts.
// eslint-disable-next-line @typescript-eslint/no-restricted-imports
export {
  AngularDelegate,
  ConfigToken,
  IonBackButton,
  IonRouterOutlet,
  provideComponentInputBinding,
} from '@ionic/angular/common';
