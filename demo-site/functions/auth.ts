/*
 * Registers the calls about accounts: the data for the sign-up form, signing up, two questions
 * about age, mailing a confirmation again and asking for a password reset. The handlers work on
 * the accounts and settings of the visit's world and need no logged-in person. Both sign-up calls
 * pass through checkSignUp before they do anything else. Mistakes that a person can correct in a
 * form come back as warnings in a normal answer, while closed registration, a failed login and a
 * repeated confirmation throw a SiteError.
 */
import { SiteError } from '../errors.ts';
import { defineOpen } from '../registry.ts';
import type { Visit } from '../registry.ts';
import { int, list, optional, record, text } from '../schema.ts';
import type { Person } from '../school/people.ts';
import { configValue } from '../settings.ts';

/** Fields of a profile that this school adds to the platform's own. */
export const PROFILE_FIELDS = [
  {
    id: 1,
    shortname: 'house',
    name: 'House',
    datatype: 'menu',
    description: 'The boat house you row for',
    options: ['Cormorant', 'Heron', 'Puffin', 'Tern'],
    required: false,
  },
  { id: 2, shortname: 'swims', name: 'I can swim 200 metres', datatype: 'checkbox', description: '', required: false },
  { id: 3, shortname: 'about', name: 'What brings you here?', datatype: 'textarea', description: '', required: false },
  {
    id: 4,
    shortname: 'nickname',
    name: 'What friends call you',
    datatype: 'text',
    description: '',
    required: false,
    inputType: 'text',
    maxlength: 30,
  },
  {
    id: 5,
    shortname: 'birthday',
    name: 'Birthday',
    datatype: 'datetime',
    description: '',
    required: false,
    min: '1930',
    max: '2020',
  },
  { id: 6, shortname: 'boat', name: 'Favourite boat', datatype: 'boat', description: '', required: false },
].map((field, index) => ({
  ...field,
  modelName: `profile_field_${field.shortname}`,
  categoryid: index < 2 ? 2 : 1,
  categoryname: index < 2 ? 'On the water' : 'About you',
  sortorder: index + 1,
  locked: 0,
  visible: 2,
  forceunique: 0,
  signup: ['birthday', 'boat'].includes(field.shortname) ? 0 : 1,
  defaultdata: '',
}));

/**
 * Throws instead of returning a flag, so a handler needs nothing more than to call it first.
 * Signing up checks again because a form may have been fetched while registration was still open.
 */
function checkSignUp({ world }: Visit): void {
  if (!world.settings.signUp) throw new SiteError('registrationdisabled', 'Registration is disabled on this site');
}

// The password policy is plain text, so it must be kept in step with the length of 6 that
// auth_email_signup_user checks. Without a challenge the captcha key is left out, because
// spreading a false value adds no property.
defineOpen('auth_email_get_signup_settings', {}, (_, visit) => {
  checkSignUp(visit);
  const { settings } = visit.world;
  return {
    namefields: ['firstname', 'lastname'],
    passwordpolicy: 'The password must have at least 6 characters.',
    sitepolicy: configValue(settings, 'sitepolicy', visit.root),
    sitepolicyhandler: '',
    defaultcity: 'Bristol',
    country: 'GB',
    profilefields: settings.profileFields ? PROFILE_FIELDS : [],
    ...(settings.challenge && { recaptchapublickey: 'demo-site-key' }),
    warnings: [],
  };
});

const customFields = list(record({ type: text, name: text, value: text }));

defineOpen(
  'auth_email_signup_user',
  {
    username: text,
    password: text,
    firstname: text,
    lastname: text,
    email: text,
    city: optional(text, ''),
    country: optional(text, ''),
    recaptchachallengehash: optional(text, ''),
    recaptcharesponse: optional(text, ''),
    customprofilefields: optional(customFields, []),
    redirect: optional(text, ''),
  },
  ({ username, password, email, redirect, recaptcharesponse, ...given }, visit) => {
    checkSignUp(visit);
    const { accounts, settings } = visit.world;
    const warnings: { item: string; itemid: number; warningcode: string; message: string }[] = [];
    // Notes a complaint and lets the checks go on, so that one answer can name several wrong
    // fields.
    const refuse = (item: string, message: string) =>
      warnings.push({ item, itemid: 0, warningcode: 'fielderror', message });
    if (settings.challenge && recaptcharesponse !== 'a-person') refuse('recaptcha_element', 'incorrect-captcha-sol');
    // The pattern is anchored at both ends and needs at least one character: "maya.o" passes,
    // while "Maya" and an empty name are refused.
    if (!/^[a-z0-9@._-]+$/.test(username)) {
      refuse(
        'username',
        'The username can only contain alphanumeric lowercase characters, underscore, hyphen, period or at symbol.',
      );
    }
    if (accounts.find(username)) refuse('username', 'This username already exists, choose another');
    if (!/^[^@\s]+@[^@\s]+\.[^@\s]+$/.test(email)) refuse('email', 'Invalid email address');
    if (accounts.people.some((person) => person.email === email)) {
      refuse('email', 'This email address is already registered.');
    }
    if (password.length < 6) refuse('password', 'Passwords must be at least 6 characters long.');
    // Must stay ahead of accounts.add: up to here nothing has been stored, so a refused form
    // leaves no account behind.
    if (warnings.length) return { success: false, warnings };
    const person = accounts.add({
      username,
      password,
      email,
      firstname: given.firstname,
      lastname: given.lastname,
      city: given.city,
      country: given.country,
    });
    accounts.mailConfirmation(person, visit.root, redirect);
    return { success: true, warnings };
  },
);

defineOpen('core_auth_is_age_digital_consent_verification_enabled', {}, (_, { world }) => ({
  status: world.settings.ageCheck,
}));

// The limit is the first age that no longer counts as a minor, and 13 holds for countries not in
// the table. At 15 someone in DE is a minor (15 < 16), someone in FR is not (15 < 15 fails).
defineOpen('core_auth_is_minor', { age: int, country: text }, ({ age, country }) => ({
  status: age < ({ AT: 14, DE: 16, ES: 14, FR: 15, IT: 14, NL: 16 }[country] ?? 13),
}));

defineOpen(
  'core_auth_resend_confirmation_email',
  { username: text, password: text, redirect: optional(text, '') },
  (args, visit) => {
    const { accounts } = visit.world;
    const person = accounts.find(args.username);
    // An unknown name and a wrong password get the same error, so the answer doesn't tell which it
    // was. That a person is already confirmed comes out only after the password has matched.
    if (!person || person.password !== args.password) {
      throw new SiteError('invalidlogin', 'Invalid login, please try again');
    }
    if (person.confirmed) throw new SiteError('alreadyconfirmed', 'Registration has already been confirmed');
    accounts.mailConfirmation(person, visit.root, args.redirect);
    return { status: true, warnings: [] };
  },
);

defineOpen(
  'core_auth_request_password_reset',
  { username: optional(text, ''), email: optional(text, '') },
  ({ username, email }, visit) => {
    const { accounts } = visit.world;
    // Builds the whole answer for one bad field, in the shape that a successful request has too.
    const wrong = (item: string, message: string) => ({
      status: 'dataerror',
      notice: '',
      warnings: [{ item, itemid: 0, warningcode: 'fielderror', message }],
    });
    // True when both fields are filled and also when both are empty, since exactly one is wanted.
    // Status and notice come from a single wrong() answer, and its warnings are replaced by one
    // for each field.
    if (!!username === !!email) {
      const message = 'Please enter either username or email address';
      return {
        ...wrong('username', message),
        warnings: ['username', 'email'].flatMap((item) => wrong(item, message).warnings),
      };
    }
    // Just one of the two is filled by now, so the email alone decides how to search.
    const person: Person | undefined = email
      ? accounts.people.find((one) => one.email === email)
      : accounts.find(username);
    if (!person) {
      return email
        ? wrong('email', 'The email address was not found in the database')
        : wrong('username', 'The username was not found in the database');
    }
    accounts.mailReset(person, visit.root);
    return {
      status: 'emailresetconfirmsent',
      notice:
        '<p>An email should have been sent to your address. It contains easy instructions to confirm and complete this password change.</p>',
      warnings: [],
    };
  },
);
