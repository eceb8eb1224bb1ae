import { inject } from '@angular/core';
import { CanActivateChildFn, Router } from '@angular/router';
import { ActionSheetController } from '@ionic/angular/action-sheet-controller';
import { AlertController } from '@ionic/angular/alert-controller';
import { ModalController } from '@ionic/angular/modal-controller';
import { PopoverController } from '@ionic/angular/popover-controller';

/** The browser's Back closes what lies on top of the page, and only then leaves the page. */
export const overlayGuard: CanActivateChildFn = async () => {
  const controllers = [
    inject(AlertController),
    inject(ActionSheetController),
    inject(PopoverController),
    inject(ModalController),
  ];
  if (inject(Router).currentNavigation()?.trigger !== 'popstate') {
    return true;
  }

  for (const controller of controllers) {
    const overlay = await controller.getTop();
    if (overlay) {
      void overlay.dismiss(undefined, 'backdrop');
      return false;
    }
  }
  return true;
};
