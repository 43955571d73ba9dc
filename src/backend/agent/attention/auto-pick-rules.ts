/** Which questions the application may answer when nobody does: harmless ones, for which the agent recommends an answer. */
import type { AgentPromptQuestion, QuestionAutoPick } from '@tevu/contracts/prompts';

export type AutoPickChoices = QuestionAutoPick['choices'];

/**
 * Pieces of words that tell of money, secrets, other people or what can't be undone, in the languages of the interface. One
 * too many costs no more than the countdown.
 */
const RISKY_WORDS: readonly string[] = [
  'delet, remov, eras, wipe, destroy, discard, overwrit, uninstall, irrevers, permanent, undo, reset, revert, rollback',
  'roll back, shut down, terminat, force push, drop table, password, passphrase, passcode, secret, credential, token',
  'api key, private key, sign in, log in, login, pay, purchas, buy, an order, subscri, billing, invoice, refund, price',
  'cost, money, bank, credit card, $, €, £, ¥, publish, deploy, production, release, send, email, e-mail, post to',
  'share with, upload, push, merge, sudo, permission, full access, disable',
  'lösch, entfern, überschreib, vernicht, verwerf, unwiderruf, endgültig, zurücksetz, passwort, kennwort, zugangsdaten',
  'geheim, bezahl, zahlung, kauf, bestell, preis, kosten, veröffentlich, senden, sende, anmeld, teilen mit',
  'borrar, elimin, apagar, excluir, sobrescrib, sobrescrev, descart, irrevoc, restablec, redefin, contraseñ, senha, pagar',
  'pago, pagam, comprar, precio, preço, publicar, desplegar, implantar, enviar, compartir, compartilhar',
  'supprim, effac, écras, détrui, définitiv, réinitialis, mot de passe, paiement, payer, achet, prix, coût, publier',
  'déploy, envoy, partager, cancell, rimuov, sovrascriv, distrugg, reimpost, acquist, prezz, pubblic, invia, condivid',
  'verwijder, gewist, overschrijv, wachtwoord, betaal, kopen, prijs, publiceer, verzend, verstuur, usuń, usuw, skasuj',
  'nadpis, hasł, zapłac, płatn, kupić, kupn, koszt, opublik, wyśl, wysł, udostępn, silin, silme, silmek, kaldır',
  'üzerine yaz, şifre, parola, ödeme, satın, fiyat, ücret, yayınla, gönder, paylaş',
  'удал, стереть, стира, очист, перезапис, уничтож, сброс, парол, секрет, оплат, платеж, купить, покуп, цена, стоимост',
  'опублик, отправ, поделит',
  '削除, 消去, 上書き, 破棄, リセット, パスワード, 秘密, 支払, 購入, 価格, 料金, 公開, 送信, 共有, 삭제, 제거, 덮어쓰, 초기화, 비밀번호, 암호, 결제, 지불, 구매, 가격, 비용, 게시, 배포',
  '보내, 전송, 공유, 删除, 移除, 清除, 覆盖, 销毁, 重置, 密码, 密钥, 支付, 付款, 购买, 价格, 费用, 发布, 部署, 发送, 分享',
];
export const QUESTION_AUTO_PICK_ROOTS: readonly string[] = RISKY_WORDS.flatMap((words) => words.split(', '));

export const riskyQuestionText = (questions: readonly AgentPromptQuestion[]): boolean => {
  const texts = questions.flatMap(({ header, question, options }) => [
    header,
    question,
    ...(options ?? []).flatMap(({ label, description }) => [label, description]),
  ]);
  const card = texts.join('\n').toLowerCase();
  return QUESTION_AUTO_PICK_ROOTS.some((root) => card.includes(root));
};

/** One recommended answer for every question, or null: no card is answered by halves. */
export const questionAutoPickChoices = (questions: readonly AgentPromptQuestion[]): AutoPickChoices | null => {
  if (questions.length === 0 || riskyQuestionText(questions)) return null;
  const choices: AutoPickChoices = [];
  for (const { id, isSecret, multiSelect, options } of questions) {
    if (isSecret || multiSelect || options === null || options.length < 2) return null;
    const [recommended, ...others] = options.filter((option) => option.recommended);
    if (!recommended?.label || others.length > 0) return null;
    choices.push({ questionId: id, label: recommended.label });
  }
  return choices;
};
