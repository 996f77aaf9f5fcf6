/** One page with a title and lines of Latin text. */
export function plainPdf(title: string, lines: string[]): Buffer {
  // Backslashes and parentheses delimit or escape PDF strings, so those in the text get a
  // backslash.
  const write = (text: string) => `(${text.replace(/[\\()]/g, '\\$&')}) Tj`;
  // Td moves relative to the line before: the title stands at 760, the first line at 720, the next
  // at 700. Lines are not wrapped.
  const content = [
    'BT /F1 22 Tf 72 760 Td',
    write(title),
    '/F1 12 Tf 0 -20 Td',
    ...lines.map((line) => `0 -20 Td ${write(line)}`),
    'ET',
  ].join('\n');
  const objects = [
    '<< /Type /Catalog /Pages 2 0 R >>',
    '<< /Type /Pages /Kids [3 0 R] /Count 1 >>',
    '<< /Type /Page /Parent 2 0 R /MediaBox [0 0 595 842] /Contents 4 0 R /Resources << /Font << /F1 5 0 R >> >> >>',
    `<< /Length ${content.length} >>\nstream\n${content}\nendstream`,
    '<< /Type /Font /Subtype /Type1 /BaseFont /Helvetica >>',
  ];
  let file = '%PDF-1.4\n';
  const offsets = objects.map((object, index) => {
    // Counts characters, which equal bytes only while the text fits Latin-1.
    const offset = file.length;
    file += `${index + 1} 0 obj\n${object}\nendobj\n`;
    // An entry must be exactly 20 bytes long, hence the space before the line break.
    return `${String(offset).padStart(10, '0')} 00000 n \n`;
  });
  const size = objects.length + 1;
  const table = `xref\n0 ${size}\n0000000000 65535 f \n${offsets.join('')}`;
  return Buffer.from(
    `${file}${table}trailer << /Size ${size} /Root 1 0 R >>\nstartxref\n${file.length}\n%%EOF\n`,
    'latin1',
  );
}
