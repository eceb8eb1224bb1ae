// A browser that allows no storage has no locks either.
Object.defineProperty(WorkerNavigator.prototype, 'locks', { value: undefined });
