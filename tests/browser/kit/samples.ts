/** Texts of the gallery: as in the drawings, and as long as people write them. */
const en = {
  name: 'Tomas Wieck',
  message: 'I can bring the ladder on Thursday',
  button: 'Save',
  label: 'Username',
  hint: 'Up to 24 characters',
  error: 'This username is taken',
  choice: 'I have read the privacy policy and the terms of service',
  row: 'Business verification',
  value: 'Mori Ceramics',
  note: 'This device signed in recently. Some settings open in 23 h.',
  question: 'Delete this chat?',
  explanation: 'Messages with Tomas Wieck are removed from this device. He keeps his copy.',
};
type Samples = typeof en;

const zh: Samples = {
  name: '林月',
  message: '周四我可以把梯子带过来',
  button: '保存',
  label: '用户名',
  hint: '最多 24 个字符',
  error: '这个用户名已被使用',
  choice: '我已阅读隐私政策和服务条款',
  row: '企业认证',
  value: '森陶瓷工作室',
  note: '此设备刚刚登录,部分设置将在 23 小时后开放。',
  question: '删除这个聊天?',
  explanation: '与林月的消息会从这台设备上移除,对方仍保留自己的一份。',
};

const lengthen = (samples: Samples, times: number): Samples =>
  Object.fromEntries(Object.entries(samples).map(([key, text]) => [key, `${text} `.repeat(times).trim()])) as Samples;

export const samplesFor = (language: string, isLong: boolean): Samples => {
  const samples = language.startsWith('zh') ? zh : en;
  return isLong ? lengthen(samples, 3) : samples;
};
