// @vitest-environment jsdom
import { cleanup, fireEvent, render, screen } from '@testing-library/react';
import { useState } from 'react';
import { afterEach, expect, test, vi } from 'vitest';
import { PhoneField } from './PhoneField';
import { TextField } from './TextField';

vi.mock('./useTexts', () => ({ useTexts: () => (key: string) => key }));
vi.mock('./showPicker', () => ({ showPicker: vi.fn() }));

afterEach(cleanup);

function Phone({ onChange }: { onChange: (digits: string) => void }) {
  const [areaCode, setAreaCode] = useState('+86');
  return <PhoneField areaCode={areaCode} onAreaCodeChange={setAreaCode} onChange={onChange} />;
}

test('Tab leads past the button that goes when the field loses the focus', () => {
  render(<TextField ariaLabel="Name" clearable defaultValue="maren" />);
  fireEvent.focus(screen.getByRole('textbox'));
  expect(screen.getByRole('button', { name: 'input.clear' }).tabIndex).toBe(-1);
});

test('a pasted number chooses its country, and so does one that is typed', () => {
  const take = vi.fn();
  render(<Phone onChange={take} />);
  const input = screen.getByRole<HTMLInputElement>('textbox');
  const area = () => screen.getByRole('button').textContent;
  fireEvent.input(input, { target: { value: '+44 7700 900456' } });
  expect([area(), input.value]).toEqual(['+44', '7700900456']);
  expect(take).toHaveBeenLastCalledWith('7700900456');
  fireEvent.input(input, { target: { value: '' } });
  for (const key of '+85251٢') fireEvent.input(input, { target: { value: input.value + key } });
  expect(area()).toBe('+852');
  expect(take).toHaveBeenLastCalledWith('512');
});
