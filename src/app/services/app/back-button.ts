interface BackButtonAction {
  callback: () => unknown;
  priority: number;
}

/** What the hardware's back button does, highest priority first. */
export class CoreBackButtonActions {
  readonly actions: BackButtonAction[] = [];

  /** The answer takes the action off again, and tells whether it was still there. */
  register(callback: () => unknown, priority: number): () => boolean {
    const action = { callback, priority };
    this.actions.push(action);
    this.actions.sort((first, second) => second.priority - first.priority);

    return () => {
      const index = this.actions.indexOf(action);
      if (index < 0) {
        return false;
      }
      this.actions.splice(index, 1);
      return true;
    };
  }
}
