create index messages_of_robot on internal.outbox (recipient) where internal.is_of_robot(recipient);
