import { isUnencrypted } from './encryption';

it.each([
  ['http://school.example.org', true],
  ['https://school.example.org', false],
  ['http://localhost:8101/demo', false],
  ['http://127.0.0.1', false],
  ['http://localhost.example.org', true],
  ['http://127.0.0.1.example.org/', true],
])('the user is told that %s can be read on the way: %s', (url, unencrypted) => {
  expect(isUnencrypted(url)).toBe(unencrypted);
});
