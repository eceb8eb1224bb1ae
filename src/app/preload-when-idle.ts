import { Injectable } from '@angular/core';
import { PreloadingStrategy, Route } from '@angular/router';
import { EMPTY, Observable, catchError, defer, from, switchMap } from 'rxjs';
import { CoreInit } from '@/singletons/companions';
import { idle } from '@/singletons/idle';

/** Fetches the screens that nobody has opened yet one after the other, and only when the first one is there. */
@Injectable({ providedIn: 'root' })
export class PreloadWhenIdle implements PreloadingStrategy {
  private last: Promise<unknown> = CoreInit.instance.firstScreenShown;

  preload(_route: Route, load: () => Observable<unknown>): Observable<unknown> {
    return defer(() => {
      const turn = this.last.then(idle);
      this.last = turn;
      return from(turn);
    }).pipe(
      switchMap(load),
      // One that fails, without a network for example, would end the fetching of all others for good.
      catchError(() => EMPTY),
    );
  }
}
