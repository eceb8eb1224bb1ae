/*
 * Answers the pages around an account: signing in, passwords, the profile, confirming by mail and
 * signing in by key. A handler with a form serves one path for both showing and sending it, and
 * `visit.posted` tells the two apart. Changes are made directly on the person object, while
 * `world.accounts` looks up people, mail tokens and keys. Handlers that sign somebody in end in
 * `enter`, with the address to go on to.
 */
import { SiteError } from '../errors.ts';
import type { Reply } from '../http.ts';
import { form, page } from './page.ts';
import { askToSignIn, enter, leave } from './visit.ts';
import type { PageVisit } from './visit.ts';

function signIn(visit: PageVisit): Reply {
  let problem = '';
  if (visit.posted) {
    try {
      const person = visit.world.accounts.signIn(visit.value('username'), visit.value('password'));
      return enter(visit, person, visit.value('wantsurl'));
    } catch (error) {
      // Only a SiteError, such as one for a refused sign-in, becomes a message in the form; other
      // errors go on to the caller. `enter` stands inside the try, so its SiteErrors end here too.
      if (!(error instanceof SiteError)) throw error;
      problem = error.message;
    }
  }
  // The username and the hidden wantsurl are filled in again, so a failed try loses neither the
  // name nor the place to go on to. The password has to be typed anew.
  const fields = [
    { name: 'username', label: 'Username', value: visit.value('username') },
    { name: 'password', label: 'Password', type: 'password' },
    { name: 'wantsurl', label: '', type: 'hidden', value: visit.value('wantsurl') },
  ] as const;
  return form(
    visit.world.settings.siteName,
    fields,
    'Log in',
    problem,
    '<p><a href="forgot_password.php">Forgotten your password?</a></p>',
  );
}

function changePassword(visit: PageVisit): Reply {
  const { person } = visit;
  if (!person) return askToSignIn(visit);
  let problem = '';
  if (visit.posted) {
    const next = visit.value('new');
    // The first check that fails sets the message, and the password changes only if none does. Six
    // characters are enough, five are not.
    if (visit.value('current') !== person.password) {
      problem = 'The current password is wrong.';
    } else if (next.length < 6) {
      problem = 'Passwords must be at least 6 characters long.';
    } else if (next === person.password) {
      problem = 'The new password must be different from the current one.';
    } else {
      person.password = next;
      person.mustChangePassword = false;
      return page('Password changed', '<p>You can go back to the app.</p>');
    }
  }
  const fields = [
    { name: 'current', label: 'Current password', type: 'password' },
    { name: 'new', label: 'New password', type: 'password' },
  ] as const;
  return form('Change password', fields, 'Save changes', problem);
}

function editProfile(visit: PageVisit): Reply {
  const { person } = visit;
  if (!person) return askToSignIn(visit);
  if (visit.posted) {
    // An empty field leaves the city as it was; the profile counts as complete either way.
    if (visit.value('city')) person.city = visit.value('city');
    person.profileIncomplete = false;
    return page('Profile saved', '<p>You can go back to the app.</p>');
  }
  return form('Edit profile', [{ name: 'city', label: 'City/town', value: person.city }], 'Update profile');
}

function forgotPassword(visit: PageVisit): Reply {
  const { accounts } = visit.world;
  const token = visit.value('token');
  // Two steps share this path: with a token somebody chooses a new password, without one somebody
  // asks for the mail.
  if (token) {
    const person = accounts.personOfMail(token);
    if (!person) return page('Forgotten password', '<p>This link has been used or is too old.</p>');
    // Showing the form must not use up the token, because sending the form needs it again. Hence
    // `useMail` comes only after this line.
    if (!visit.posted) {
      return form('Choose a new password', [{ name: 'new', label: 'New password', type: 'password' }], 'Save');
    }
    accounts.useMail(token);
    person.password = visit.value('new');
    return page('Password changed', '<p>You can sign in with it now.</p>');
  }
  if (!visit.posted) return form('Forgotten password', [{ name: 'username', label: 'Username' }], 'Search');
  const person = accounts.find(visit.value('username'));
  // The reply below is the same whether the name was found or not, so it doesn't tell which
  // usernames exist.
  if (person) accounts.mailReset(person, visit.root);
  return page(
    'Forgotten password',
    '<p>If you supplied a correct username, an email should have been sent to you.</p>',
  );
}

function confirmAccount(visit: PageVisit): Reply {
  const { accounts } = visit.world;
  const token = visit.value('data');
  const person = accounts.personOfMail(token);
  if (!person) return page('Confirm your account', '<p>This link has been used or is too old.</p>');
  // Opening the link is enough here: the token is used up at once, with no form in between.
  accounts.useMail(token);
  person.confirmed = true;
  const redirect = visit.value('redirect');
  return redirect ? enter(visit, person, redirect) : page('Your account is confirmed', '<p>You can sign in now.</p>');
}

function signUp(visit: PageVisit): Reply {
  // The setting changes only the text; neither branch creates an account.
  if (!visit.world.settings.signUp) return page('New account', '<p>Sorry, you may not create an account here.</p>');
  return page('New account', '<p>Please create your account in the app, or ask the school office.</p>');
}

function autoSignIn(visit: PageVisit): Reply {
  const person = visit.world.accounts.useKey(visit.value('key'), Number(visit.value('userid')));
  // Thrown rather than shown as a page like the outdated mail links, so the caller has to deal
  // with it.
  if (!person) throw new SiteError('invalidkey', 'Incorrect key');
  return enter(visit, person, visit.value('urltogo'));
}

export const ACCOUNT_PAGES: Readonly<Record<string, (visit: PageVisit) => Reply>> = {
  '/login/index.php': signIn,
  '/login/logout.php': leave,
  '/login/change_password.php': changePassword,
  '/login/forgot_password.php': forgotPassword,
  '/login/confirm.php': confirmAccount,
  '/login/signup.php': signUp,
  '/login/verify_age_location.php': () =>
    page('Age and location', '<p>Please ask a parent or guardian to write to the school office.</p>'),
  '/user/edit.php': editProfile,
  '/user/editadvanced.php': editProfile,
  '/admin/tool/mobile/autologin.php': autoSignIn,
};
