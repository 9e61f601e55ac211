/** Answers a press that can do nothing yet: the keyboard goes to the field that lacks something, and a bubble there says what. */
export function askToFill(field: HTMLInputElement | HTMLTextAreaElement | HTMLSelectElement, message: string) {
  field.setCustomValidity(message);
  field.reportValidity();
  // While the message is set, the field's form can't be sent.
  for (const event of ['input', 'blur']) field.addEventListener(event, () => field.setCustomValidity(''), { once: true });
}
