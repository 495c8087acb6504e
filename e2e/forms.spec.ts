/*
 * Drives forms through browser pages, from an empty builder to a deleted form. One test builds a
 * form by hand, collects answers from a member and through the public link, and exports them;
 * another answers many kinds of question on the public page; the last has a space's owner manage a
 * link that another member made. The server fixture seeds people and spaces, then several open
 * pages look at the same form, so a step on one page is often checked on another. Order matters:
 * later counts, exports and closings rest on the answers sent before them.
 */
import type { Page } from '@playwright/test';
import { createForm } from '#/spaces/core/ops/builders';
import { everyKindForm } from '#test/everyKindForm';
import { postOps, seedSpace } from '#test/spaceSeed';
import { expectBriefly } from './support/expectBriefly';
import { expect, NARROW, PHONE, test, WIDE } from './support/fixtures';
import { downloadBy } from './support/mediaSteps';
import { ANI, BUDI } from './support/people';
import { checkScreen } from './support/screens';
import { pressAndConfirm } from './support/settingsSteps';
import { openSpace } from './support/spaceSteps';

/**
 * With several matches the last one in the document wins, which picks the newest question in the
 * builder or the dialog on top. Without it Playwright's strict mode would refuse to click. A
 * pattern ignores the exact option.
 */
const button = (page: Page, name: string | RegExp) =>
  page.getByRole('button', { name, exact: true }).last();
const press = (page: Page, name: string | RegExp) => button(page, name).click();
const field = (page: Page, name: string) => page.getByRole('textbox', { name, exact: true }).last();
const radio = (page: Page, name: string) => page.getByRole('radio', { name, exact: true }).last();
const box = (page: Page, name: string) => page.getByRole('checkbox', { name, exact: true }).last();
/**
 * Has no last(), unlike the helpers above, so words that stand in two places fail the visibility
 * checks instead of passing by chance.
 */
const text = (page: Page, words: string | RegExp) => page.getByText(words, { exact: true });

/**
 * Leaves a created form with three questions: a required yes or no, a number up to 5 that depends
 * on it, and an optional rating. The caller's answers and CSV columns count on this order.
 */
async function buildPicnicForm(page: Page) {
  await press(page, 'New form');
  await field(page, 'Form title').fill('Picnic día');
  // A title alone is not enough: the first question has no words yet.
  await expect(button(page, 'Create form')).toBeDisabled();
  await field(page, 'Question 1').fill('Coming?');
  await radio(page, 'Yes or no').click();
  await box(page, 'Required').click();

  await press(page, 'Add a question');
  await field(page, 'Question 2').fill('Guests');
  await radio(page, 'Number').click();
  await field(page, 'Largest value').fill('5');
  await box(page, 'Show only if an earlier answer is…').click();
  // Puts Guests above Coming?, the question its condition looks at. That must block creation until
  // the order is restored; Guests is question 1 by then, so moving question 1 down does it.
  await press(page, 'Move question 2 up');
  await expect(text(page, /^The condition needs an earlier question/)).toBeVisible();
  await expect(button(page, 'Create form')).toBeDisabled();
  await press(page, 'Move question 1 down');
  await button(page, 'Remove question 2').scrollIntoViewIfNeeded();
  await checkScreen(page, 'form-builder');

  await press(page, 'Add a question');
  await field(page, 'Question 3').fill('Last picnic');
  await radio(page, 'Rating').click();
  await press(page, 'Cancel');
  await expect(text(page, 'Discard changes?')).toBeVisible();
  // Answers the discard question, whose Cancel comes last, and not the builder's own. The draft
  // must survive, since the next press creates the form from it.
  await press(page, 'Cancel');
  await press(page, 'Create form');
}

test('a form is built, answered by a viewer and through its link, and exported', async ({
  server,
  openApp,
  pageErrors,
}) => {
  const [ani, budi] = await server.seed(ANI, BUDI);
  const members = { [budi.id]: 'viewer' } as const;
  await seedSpace(await server.clientOf(ANI), { type: 'form', title: 'Club', members });
  // The clock option belongs to the fastForward call further down; this is the one page in the
  // test whose time is moved.
  const maker = await openApp(ani, { viewport: PHONE, hasClock: true });
  await openSpace(maker, 'Club');
  await buildPicnicForm(maker);
  await expect(text(maker, 'Shown only if "Coming?" is "Yes"')).toBeVisible();

  const viewer = await openApp(budi, { viewport: PHONE });
  await openSpace(viewer, 'Club');
  await expect(button(viewer, 'Picnic día. Open')).toBeVisible();
  await expect(button(viewer, 'New form')).toBeHidden();
  await checkScreen(viewer, 'form-list');
  await press(viewer, 'Picnic día. Open');
  // Sent with nothing chosen: the required question complains, while Guests stays out of sight
  // because its condition is not met.
  await press(viewer, 'Send answers');
  await expect(text(viewer, 'This question needs an answer.')).toBeVisible();
  await expect(field(viewer, 'Guests')).toBeHidden();
  await radio(viewer, 'Yes').click();
  // Two different refusals follow: a number with a grouping comma is not read as a number, and 6
  // is above the largest value of 5. The second shows without another press on the send button.
  await field(viewer, 'Guests').fill('1,234.5');
  await press(viewer, 'Send answers');
  await expect(text(viewer, /^Write a number/)).toBeVisible();
  await checkScreen(viewer, 'form-problems');
  await field(viewer, 'Guests').fill('6');
  await expect(text(viewer, 'The number is outside the allowed range.')).toBeVisible();
  await field(viewer, 'Guests').fill('2');
  await press(viewer, 'Send answers');
  // The button has this name once answers have been sent, so the click also waits for the first
  // send to finish.
  await press(viewer, 'Save changes');
  await radio(viewer, '4 ★').click();
  await press(viewer, 'Save changes');
  await expect(text(viewer, '★★★★☆ (4/5)')).toBeVisible();
  await checkScreen(viewer, 'form-answered');

  // Budi pressed send or save three times, yet he counts as one answer, so the average is 4 / 1 =
  // 4.00. The maker's page shows it without a reload.
  await expect(text(maker, 'Average 4.00 from 1 answer · Smallest 4, largest 4')).toBeVisible();
  await text(maker, 'Yes: 1').scrollIntoViewIfNeeded();
  await checkScreen(maker, 'form-results');
  await press(maker, 'Make a public link');
  const link = await maker.getByLabel('Public link', { exact: true }).innerText();
  // Opened without a person, so the visitor answers without signing in.
  const visitor = await openApp();
  await visitor.goto(link);
  await radio(visitor, 'No').click();
  await press(visitor, 'Send answers');
  await expect(text(visitor, /^Thank you/)).toBeVisible();
  // Jumps the page's clock ahead by 30 seconds, so that timers due in that time fire now and the
  // visitor's answer appears without a real wait.
  await maker.clock.fastForward('00:30');
  await expect(text(maker, 'Answers through the link (1)')).toBeVisible();
  // The token is the last part of the link: a link ending in /f/abc gives abc.
  const responses = `/v1/public-forms/${link.split('/').at(-1)}/responses`;
  // Goes round the page's own checks with values that its controls could not produce, to see how
  // the export writes them. The formula gets a leading apostrophe, which keeps a spreadsheet from
  // running it, and 1e8 is written out in full.
  await visitor.request.post(responses, { data: { answers: { q1: '=1+1', q3: 1e8 } } });

  // The maker's screen read the link before this answer came.
  pageErrors.allow(/status of (500|404)/);
  // The fault spends itself on one request: the first export fails, and the same button works
  // right after.
  await server.fault({ method: 'GET', path: responses, status: 500 });
  await expectBriefly(maker, 'The export did not work. Try again.', () =>
    press(maker, 'Export CSV'),
  );
  const { name, buffer } = await downloadBy(button(maker, 'Export CSV'));
  // The title Picnic día becomes lower case, loses its accent and gets a hyphen for the space.
  expect(name).toBe('picnic-dia.csv');
  // Times differ in each run, so they are replaced first; the pattern stops at a comma and cannot
  // reach into the next column. The empty last item comes from the line break that ends the file.
  expect(
    String(buffer)
      .replace(/\d{4}-[^,]+Z/g, 'TIME')
      .split('\r\n'),
  ).toEqual([
    'Who,When,Coming?,Guests,Last picnic',
    `${BUDI.name},TIME,yes,2,4`,
    'Link,TIME,no,,',
    "Link,TIME,'=1+1,,100000000",
    '',
  ]);
  await text(maker, '100000000').scrollIntoViewIfNeeded();
  await checkScreen(maker, 'form-link');

  await press(maker, 'Stop taking answers through the link');
  await expect(text(maker, '2 answers through the link · The link is closed.')).toBeVisible();
  // Closing the link left the form open to members. This second step closes it for them too, and
  // the viewer's open page follows.
  await press(maker, 'Close the form');
  await expect(text(viewer, /^This form is closed/)).toBeVisible();
  await expect(button(viewer, 'Take my answers back')).toBeHidden();

  // Without its last part the path names the public form itself. Deleting the form also sends this
  // request, and when it fails the form has to stay, so that the same button can be pressed again.
  await server.fault({ method: 'DELETE', path: responses.replace('/responses', ''), status: 500 });
  await pressAndConfirm(maker, 'Delete form');
  await expect(text(maker, /^It could not be done/)).toBeVisible();
  await expect(maker.getByRole('dialog')).toHaveCount(0);
  await pressAndConfirm(maker, 'Delete form');
  await expect(text(viewer, 'No forms yet')).toBeVisible();
  await visitor.reload();
  await expect(text(visitor, /^This link does not lead to a form/)).toBeVisible();
});

test('every kind of question is answered on the public page', async ({ server, openApp }) => {
  const [ani] = await server.seed(ANI);
  const [client, form] = [await server.clientOf(ANI), createForm(everyKindForm)];
  const id = await seedSpace(client, { type: 'form', title: 'Club', ops: [form] });
  // The client takes the method and the path in one string, so this get call sends a POST.
  const { token } = await client.get(
    `POST /v1/spaces/${id}/forms/${form.id}/public`,
    everyKindForm,
  );
  // The language changes the app's own words, such as the send button, but not the questions,
  // which stay as their maker wrote them.
  const page = await openApp(undefined, { viewport: NARROW, language: 'id', theme: 'dark' });
  await page.goto(`/#/f/${token}`);
  await field(page, 'Email').fill('dedi@');
  await field(page, 'Hour').fill('930');
  await press(page, 'Kirim jawaban');
  await expect(field(page, 'Name')).toBeInViewport();
  await checkScreen(page, 'public-form-problems');

  // The spaces around the email and the phone number must be gone in the export, and 0930 must
  // come out as 09:30.
  const typed = { Name: 'Dedi', Email: ' dedi@example.com', Phone: '0812 3456 789 ', Age: '40' };
  const more = { Website: 'https://example.com', Hour: '0930', Remarks: 'One\nTwo' };
  for (const [label, value] of Object.entries({ ...typed, ...more }))
    await field(page, label).fill(value);
  await press(page, /^Arrival: /);
  await checkScreen(page, 'public-form-date');
  // Picks a day in whichever month is shown. The export check fixes only the 15, so the test does
  // not depend on today's date.
  await page.getByText('15', { exact: true }).click();
  await radio(page, 'Ya').click();
  await radio(page, 'Lainnya').click();
  // Typed without choosing a field: it works only if picking the "other" option has moved the
  // focus to its text box.
  await page.keyboard.type('Soup');
  await box(page, 'Money').click();
  await box(page, 'Lainnya').click();
  await page.keyboard.type('Designers');
  await press(page, /^City: /);
  await checkScreen(page, 'public-form-choices');
  await radio(page, 'Medan').click();
  await radio(page, '5 ★').click();
  await press(page, 'Kirim jawaban');
  await expect(text(page, /^Terima kasih/)).toBeVisible();

  const maker = await openApp(ani, { viewport: WIDE, theme: 'dark' });
  await openSpace(maker, 'Club');
  await press(maker, 'Conference. Open');
  const { buffer } = await downloadBy(button(maker, 'Export CSV'));
  // Checks the end of the last record. Several choices are joined by a semicolon, and the line
  // break in Remarks sits inside quotes, so it does not start a new record.
  expect(String(buffer)).toMatch(
    /Z,,Dedi,dedi@example.com,0812 3456 789,https:\/\/example.com,40,\d+-\d+-15,09:30,yes,Soup,"?Money; Designers"?,Medan,5,"One\nTwo"\r\n$/,
  );
  await checkScreen(maker, 'form-wide');
  await press(maker, 'Make a copy of this form');
  await expect(button(maker, 'Conference (copy). Open')).toBeVisible();
});

test("the space's owner manages the link of another member's form", async ({
  server,
  openApp,
  pageErrors,
}) => {
  const [ani, budi] = await server.seed(ANI, BUDI);
  const members = { [budi.id]: 'editor' } as const;
  const id = await seedSpace(await server.clientOf(ANI), { type: 'form', title: 'Club', members });
  const [client, form] = [await server.clientOf(BUDI), createForm(everyKindForm)];
  await postOps(client, id, [form]);
  const publish = `POST /v1/spaces/${id}/forms/${form.id}/public`;
  const { token } = await client.get(publish, everyKindForm);
  // One answer more than the 20 that the list shows at first. The question's id, constructor, is
  // also a property that plain objects inherit, so a careless lookup would find a function where
  // no answer was given.
  for (let n = 1; n <= 21; n++) {
    const answers = { constructor: `Guest ${n}` };
    await client.get(`POST /v1/public-forms/${token}/responses`, { answers });
  }

  const owner = await openApp(ani);
  await openSpace(owner, 'Club');
  await press(owner, 'Conference. Open');
  await expect(text(owner, 'Guest 20')).toBeVisible();
  await expect(text(owner, 'Guest 21')).toBeHidden();
  await press(owner, 'Show more');
  await expect(text(owner, 'Guest 21')).toBeVisible();
  await press(owner, 'Stop taking answers through the link');
  await expect(text(owner, /The link is closed\.$/)).toBeVisible();
  const visitor = await openApp();
  await visitor.goto(`/#/f/${token}`);
  await expect(text(visitor, /^This form is closed/)).toBeVisible();
  await checkScreen(visitor, 'public-form-closed');

  pageErrors.allow(/status of 500/);
  const maker = await openApp(budi);
  await openSpace(maker, 'Club');
  // Budi's page cannot learn whether the form has a link. Deletion must then stop with a message,
  // as it might leave a link behind.
  await server.fault({ method: 'GET', path: `/v1/spaces/${id}/public-forms`, status: 500 });
  await press(maker, 'Conference. Open');
  await expect(text(maker, 'This could not be loaded.')).toBeVisible();
  await expectBriefly(maker, 'The public link could not be checked', () =>
    press(maker, 'Delete form'),
  );
  await expect(text(maker, 'Answers through the link (21)')).toBeVisible();

  // The owner may withdraw the link but is not offered a new one for Budi's form. The form itself
  // stays open to members.
  await pressAndConfirm(owner, 'Take the link back');
  await expect(text(owner, 'Share with anyone')).toBeHidden();
  await expect(button(owner, 'Send answers')).toBeVisible();
});
