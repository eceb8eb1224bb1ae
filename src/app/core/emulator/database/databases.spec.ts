/*
 * Plays several tabs within one page, with real workers, locks and files. The instances hear one
 * another over the broadcast channel and compete for one lock, while their own storage suffix
 * keeps them off the client's databases. They also share the page's session storage. Tabs are
 * killed after each test, but the files stay, so rows of one test are still there in the next.
 */
import { BrowserDatabases } from './databases';
import type { DatabaseCall, StatementOutcome } from './protocol';

/** A tab of the browser. */
class Tab extends BrowserDatabases {
  // Other tests of this page have the client's own databases open.
  protected override readonly storage = '-tabs';

  async run(sql: string, params?: (string | number)[]): Promise<StatementOutcome> {
    return (await this.call({ type: 'run', db: 'school', sql, params })) as StatementOutcome;
  }

  /**
   * Opening comes first, as the engine refuses statements for a database that isn't open. Later
   * tabs find the table already there.
   */
  async open(): Promise<void> {
    await this.call({ type: 'open', db: 'school' });
    await this.run('CREATE TABLE IF NOT EXISTS answers (batch INTEGER, part INTEGER, text TEXT)');
  }

  /**
   * A waiting tab that was told to hand over queues anew by a timer. If it fires after `kill`, it
   * must not start a worker that takes the lock from the next test.
   */
  protected override startWorker(): void {
    if (!this.dead) {
      super.startWorker();
    }
  }

  private dead = false;

  /** The browser ends the tab without a warning. */
  kill(): void {
    // No 'close' is sent and no waiter is rejected, so calls under way simply stay unanswered.
    this.dead = true;
    this.worker?.terminate();
    this.channel?.close();
  }
}

const PARTS = 30;
function answers(batch: number, parts = PARTS): DatabaseCall {
  const sql = 'INSERT INTO answers VALUES (?, ?, ?)';
  const text = 'An answer that nobody wants to write twice. '.repeat(20);
  return {
    type: 'batch',
    db: 'school',
    statements: Array.from({ length: parts }, (_, part) => [sql, [batch, part, text]] as const),
  };
}

/** A batch that has filled the log with its rows, and does not come to its end. */
function endless(batch: number): DatabaseCall {
  const call = answers(batch, 5000) as DatabaseCall & { type: 'batch' };
  // No row matches `i < 0`, but the recursion has no limit, so the count never comes and COMMIT
  // isn't reached.
  const count = 'WITH RECURSIVE n(i) AS (SELECT 1 UNION ALL SELECT i + 1 FROM n) SELECT COUNT(*) FROM n WHERE i < 0';
  return { ...call, statements: [...call.statements, count] };
}

// Real files, flushed to a disk that other tests use too.
describe('the databases of a browser', { timeout: 60_000 }, () => {
  let tabs: Tab[] = [];
  // Each tab is noted at once, so that it is killed even when its test fails.
  const newTab = (): Tab => (tabs.push(new Tab()), tabs.at(-1)!);

  afterEach(() => {
    tabs.forEach((tab) => tab.kill());
    tabs = [];
  });

  // The browser gives a busy worker two seconds before it ends it by force.
  it(
    'hold all that was confirmed, and no part of a batch that the end of the tab cut',
    { timeout: 120_000 },
    async () => {
      // Only answered batches get in here, while `batch` counts the cut ones too: the first life
      // confirms 1 and cuts 2, the second confirms 3 and 4 and cuts 5.
      const confirmed: number[] = [];
      let batch = 0;

      for (let life = 0; life < 5; life++) {
        const tab = newTab();
        await tab.open();
        const { rows } = await tab.run('SELECT batch, COUNT(*), SUM(part) FROM answers GROUP BY batch ORDER BY batch');
        // Parts 0 to 29 add up to 435, so a whole batch reads [number, 30, 435]. The first life
        // expects no rows at all.
        expect(rows).toEqual(confirmed.map((number) => [number, PARTS, (PARTS * (PARTS - 1)) / 2]));
        expect((await tab.run('PRAGMA integrity_check')).rows).toEqual([['ok']]);

        for (let i = 0; i <= life; i++) {
          await tab.call(answers(++batch));
          confirmed.push(batch);
        }
        void tab.call(endless(++batch));
        // From 0 to 400 ms, so that each life is cut at another point of the batch.
        await new Promise((resolve) => setTimeout(resolve, 100 * life));
        tab.kill();
      }
    },
  );

  it('are open in one tab; another one waits, and takes them over with all that was written', async () => {
    const first = newTab();
    await first.open();
    await first.run('DELETE FROM answers');

    const second = newTab();
    const opened = second.open();
    await vi.waitFor(() => expect(second.state()).toBe('elsewhere'), 60_000);

    // Posted at once, ahead of the 'close' of the hand-over, so the worker answers them first.
    // They have two seconds for it from then on.
    const written = Promise.all([1, 2, 3].map((number) => first.call(answers(number))));
    await new Promise((resolve) => setTimeout(resolve));
    second.takeOver();
    await Promise.all([written, opened]);

    expect(second.state()).toBe('open');
    expect((await second.run('SELECT COUNT(*) FROM answers')).rows).toEqual([[3 * PARTS]]);
    expect(first.state()).toBe('taken');
    await expect(first.run('SELECT 1')).rejects.toThrow('open in another tab');
  });

  it('go to the tab that asks, not to one that has waited longer', async () => {
    // The lock would go to `patient`, which queued first. On hearing the request it ends its
    // worker and queues again two seconds later, which lets `asking` pass.
    const [first, patient, asking] = [newTab(), newTab(), newTab()];
    await first.open();
    void patient.ready();
    await vi.waitFor(() => expect(patient.state()).toBe('elsewhere'), 60_000);
    void asking.ready();
    await vi.waitFor(() => expect(asking.state()).toBe('elsewhere'), 60_000);

    asking.takeOver();
    await asking.ready();
    await vi.waitFor(() => expect(patient.state()).toBe('elsewhere'), 60_000);
    expect(asking.state()).toBe('open');
  });

  it('are taken over once for each time that the user asks', async () => {
    // The user asked, and the tab started anew, but the other one had been closed meanwhile.
    sessionStorage.setItem('CoreDatabasesTakeOver', '1');
    const first = newTab();
    // Opening must remove the mark, or `second` would find it and take the databases from `first`.
    await first.ready();

    const second = newTab();
    void second.ready();
    await vi.waitFor(() => expect(second.state()).not.toBe('starting'), 5000);
    expect([first.state(), second.state()]).toEqual(['open', 'elsewhere']);
  });

  it('open by themselves when the other tab is closed', async () => {
    const [first, second] = [newTab(), newTab()];
    await first.open();
    void second.ready();
    await vi.waitFor(() => expect(second.state()).toBe('elsewhere'), 60_000);
    // The end of the worker frees the lock, and the request that `second` has pending gets it
    // without any message.
    first.kill();
    await second.ready();
    expect(second.state()).toBe('open');
  });
});
