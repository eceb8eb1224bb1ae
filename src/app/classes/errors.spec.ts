/*
 * Checks the names, the inheritance and the copied fields of the error classes, and how an AJAX
 * error derives whether the site offers a function.
 */
import { CoreAjaxError, CoreAjaxWSError, CoreCanceledError, CoreError, CoreSilentError, CoreWSError } from './errors';

describe('errors', () => {
  it('are of their own kind and of all kinds above it', () => {
    const cancelled = new CoreCanceledError();
    expect([cancelled.name, cancelled.message]).toEqual(['CoreCanceledError', '']);
    expect([CoreSilentError, CoreError, Error].every((kind) => cancelled instanceof kind)).toBe(true);
    expect(String(new CoreWSError({ message: 'No access' }))).toBe('CoreWSError: No access');
  });

  it('of a site keep what it said, and only that, when they are made anew', () => {
    const said = { message: 'No access', errorcode: 'accessexception', debuginfo: 'line 3' };
    const again = new CoreWSError(new CoreWSError(said));
    // The message is added by hand because the spread leaves it out: the Error constructor makes
    // it non-enumerable. The name is assigned as a plain property and comes along.
    expect({ ...again, message: again.message }).toEqual({ ...said, name: 'CoreWSError' });
    expect(new CoreWSError(new CoreError('No network'))).not.toHaveProperty('errorcode');
  });

  // A given value wins, even 0. Otherwise 'invalidrecord' gives -1, another code 1, and no code 0.
  it.each([
    [new CoreAjaxError('x'), 0],
    [new CoreAjaxError('x', -1), -1],
    [new CoreAjaxWSError({ errorcode: 'invalidrecord' }), -1],
    [new CoreAjaxWSError({ errorcode: 'codingerror' }), 1],
    [new CoreAjaxWSError({ errorcode: 'codingerror' }, 0), 0],
    [new CoreAjaxWSError(), 0],
  ])('tell whether the site offers the function: %o', ({ available }, expected) => {
    expect(available).toBe(expected);
  });
});
